import axe from "axe-core";
import { afterEach, beforeAll, describe, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";

/** Rules for whole pages, which don't apply to single components. */
const PAGE_RULES = ["region", "page-has-heading-one", "landmark-unique"];

/** Samples that open a layer, with the selectors of the button and the layer. */
const OPENERS: readonly (readonly [sample: string, opener: string, layer: string])[] = [
  ["layers/dialogs", ".btn:nth-child(1)", ".modal.in"],
  ["layers/dialogs", ".btn:nth-child(4)", ".modal.in"],
  ["layers/toasts", ".btn:last-child", ".position-bottom-right .in"],
  ["layers/menus", ".btn", ".contextmenu.in"],
  ["layers/popovers", ".btn:nth-child(3)", ".popover.in"],
  ["layers/popovers", "span .btn", ".floating-node-container .btn"],
  ["time-range-picker/picker", "#startTime", ".contextmenu.in"],
  ["form/pickers", ".x-search-box input", ".x-data-list"],
  ["image-viewer/dialogs", ".open-preview", ".layer-image-viewer.in"],
];

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const shownSamples = () =>
  [...document.querySelectorAll<HTMLElement>("[data-sample]")]
    .map((view) => view.dataset.sample)
    .join();
const isDrawn = () =>
  [...document.images].every(({ complete }) => complete) &&
  document.getAnimations().every(({ playState }) => playState !== "running");

/** Opens a view of the kit page and waits until it is rendered. */
async function show(address: string, isThere: () => boolean): Promise<void> {
  location.hash = address;
  await expect.poll(isThere, { message: address }).toBe(true);
  await document.fonts.ready;
  await expect.poll(isDrawn, { message: address }).toBe(true);
}

async function findObstacles(): Promise<readonly string[]> {
  const { violations } = await axe.run(document.body, {
    rules: Object.fromEntries(PAGE_RULES.map((rule) => [rule, { enabled: false }])),
  });
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 200)}\n${failureSummary}`),
  );
}

beforeAll(async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  await page.viewport(1000, 750);
  await import("./kit");
});

afterEach(async () => {
  await userEvent.keyboard("{Escape}");
  find(":focus")?.blur();
});

describe.each(["light", "dark"])("everybody can use, theme %s,", (theme) => {
  test("every sample", async () => {
    const isComplete = () =>
      find(".img-cropper:not(.empty)") !== null && find("[data-lang=python] span[style]") !== null;
    await show(`#/?theme=${theme}&still`, isComplete);
    expect(await findObstacles()).toEqual([]);
  });

  test.each(OPENERS)("the layer of %s %s", async (sample, opener, layer) => {
    await show(`#/${sample}?theme=${theme}&still`, () => shownSamples() === sample);
    await userEvent.click(find(`[data-sample="${sample}"] ${opener}`) as HTMLElement);
    await expect.poll(() => find(layer)).not.toBeNull();
    await expect.poll(isDrawn).toBe(true);
    expect(await findObstacles()).toEqual([]);
  });
});
