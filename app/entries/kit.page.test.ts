import axe from "axe-core";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";

/** Rules about whole pages: they say nothing of a control. */
const PAGE_RULES = ["region", "page-has-heading-one", "landmark-unique"];

/** What opens a layer, by sample. */
const OPENERS: readonly (readonly [sample: string, opener: string])[] = [
  ["layers/dialogs", ".btn:nth-child(1)"],
  ["layers/dialogs", ".btn:nth-child(4)"],
  ["layers/toasts", ".btn:last-child"],
  ["layers/menus", ".btn"],
  ["layers/popovers", ".btn:nth-child(3)"],
  ["layers/popovers", "span .btn"],
  ["time-range-picker/picker", "#startTime"],
  ["form/pickers", ".x-search-box input"],
  ["image-viewer/dialogs", ".open-preview"],
];

const find = (selector: string) => document.querySelector<HTMLElement>(selector);
const shownSamples = () =>
  [...document.querySelectorAll<HTMLElement>("[data-sample]")]
    .map((view) => view.dataset.sample)
    .join();
const nap = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** Opens a view of the kit page, and waits until it is complete. */
async function show(address: string, isThere: () => boolean): Promise<void> {
  location.hash = address;
  await expect.poll(isThere, { message: address }).toBe(true);
  await document.fonts.ready;
}

async function findObstacles(): Promise<readonly string[]> {
  const { violations } = await axe.run(document.body, {
    rules: Object.fromEntries(PAGE_RULES.map((rule) => [rule, { enabled: false }])),
  });
  return violations.flatMap(({ id, nodes }) =>
    nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 200)}\n${failureSummary}`),
  );
}

test.each(["light", "dark"])(
  "every sample and layer can be used by all, theme %s",
  async (theme) => {
    vi.spyOn(console, "error").mockImplementation(() => undefined);
    await page.viewport(1000, 750);
    await import("./kit");
    await show(`#/?theme=${theme}&still`, () => find(".img-cropper:not(.empty)") !== null);
    await nap(300);
    expect(await findObstacles()).toEqual([]);

    for (const [sample, opener] of OPENERS) {
      await show(`#/${sample}?theme=${theme}&still`, () => shownSamples() === sample);
      await userEvent.click(find(`[data-sample="${sample}"] ${opener}`) as HTMLElement);
      const isOpen = () => find(".display.in, .floating-node-container, .x-data-list");
      await expect.poll(isOpen, { message: `${sample} ${opener}` }).not.toBeNull();
      await nap(100);
      expect([opener, ...(await findObstacles())]).toEqual([opener]);
      await userEvent.keyboard("{Escape}");
      find(":focus")?.blur();
      await expect.poll(isOpen).toBeNull();
    }
  },
  120_000,
);
