import axe from "axe-core";
import { expect, test, vi } from "vitest";
import { page } from "vitest/browser";

/** Rules about whole pages: they say nothing of a control. */
const PAGE_RULES = ["region", "page-has-heading-one", "landmark-unique"];

async function showSamples(hash: string): Promise<void> {
  location.hash = hash;
  const isDrawn = () => document.querySelector(".kit-page [data-sample]") !== null;
  await expect.poll(isDrawn).toBe(true);
  await document.fonts.ready;
  await new Promise((resolve) => setTimeout(resolve, 300));
}

test.each(["light", "dark"])(
  "every sample can be seen and used by all, theme %s",
  async (theme) => {
    vi.spyOn(console, "error").mockImplementation(() => undefined);
    await page.viewport(1000, 750);
    await import("./kit");
    await showSamples(`#/?theme=${theme}&still`);
    const { violations } = await axe.run(document.body, {
      rules: Object.fromEntries(PAGE_RULES.map((rule) => [rule, { enabled: false }])),
    });
    const found = violations.flatMap(({ id, nodes }) =>
      nodes.map(({ html, failureSummary }) => `${id}: ${html.slice(0, 200)}\n${failureSummary}`),
    );
    expect(found).toEqual([]);
  },
  60_000,
);
