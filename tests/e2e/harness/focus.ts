/** Using a window by keyboard alone. */
import type { Locator, Page } from "playwright-core";
import { expect } from "vitest";

/** Runs in the page. Returns what is wrong with the focus, or an empty text. */
function findFault(): string {
  const element = document.activeElement;
  if (!(element instanceof HTMLElement) || element === document.body) return "nothing has it";
  const name = `${element.localName}.${element.className.replaceAll(" ", ".")}`;
  const options = { opacityProperty: true, visibilityProperty: true };
  const { left, top, width, height } = element.getBoundingClientRect();
  const isOnTop = [1 / 2, 1 / 20, 19 / 20].some((part) => {
    const hits = document.elementsFromPoint(left + width * part, top + height * part);
    // The transparent layer around a toast lets everything be seen.
    const hit = hits.find((one) => !one.closest(".display-layer-messager"));
    // Clicks go through disabled buttons.
    return hit && (element.contains(hit) || element.matches(".disabled"));
  });
  if (!element.checkVisibility(options) || !isOnTop) return `${name} is out of sight`;
  // Text fields also show the caret.
  if (element.matches("input, textarea, [contenteditable=true]")) return "";

  const look = (one: Element) =>
    [null, "::after"].map((part) => {
      const { outline, backgroundColor, content, border } = getComputedStyle(one, part);
      return part && content === "none" ? "" : [outline, backgroundColor, border].join();
    });
  const unfocused = element.cloneNode() as Element;
  element.after(unfocused);
  const isMarked = look(element).join() !== look(unfocused).join();
  unfocused.remove();
  return isMarked ? "" : `${name} isn't marked`;
}

export const expectMarkedFocus = (page: Page): Promise<void> =>
  expect.poll(() => page.evaluate(findFault)).toBe("");

/** Presses keys one after the other. The focus must be visible after each of them. */
export async function press(page: Page, ...keys: string[]): Promise<void> {
  for (const key of keys) {
    await page.keyboard.press(key);
    await expectMarkedFocus(page);
  }
}

const hasFocus = (target: Locator): Promise<boolean> =>
  target.evaluateAll((all) => all.some((one) => one === document.activeElement));

export const expectFocus = (target: Locator): Promise<void> =>
  expect.poll(() => hasFocus(target)).toBe(true);

/** Presses a key until an element has the focus. */
export async function pressUntil(page: Page, key: string, target: Locator): Promise<void> {
  for (let steps = 0; !(await hasFocus(target)); steps++) {
    if (steps > 60) throw new Error(`${key} doesn't lead to ${target}.`);
    await press(page, key);
  }
}

/** Chooses from the menu that has just been opened. */
export async function choose(page: Page, label: string): Promise<void> {
  const item = page.getByRole("menuitem", { name: label });
  await item.waitFor();
  await pressUntil(page, "ArrowDown", item);
  await page.keyboard.press("Enter");
}
