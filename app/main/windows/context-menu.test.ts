/*
 * Checks which menu items a click produces, without opening a menu.
 */
import { expect, test, vi } from "vitest";

// Stands in for Electron, which the module imports when it loads; hence the dynamic import below.
vi.mock("electron", () => ({ clipboard: {}, Menu: {} }));
const { buildContextMenu } = await import("./context-menu");

const inspection = [{ label: "Inspect" }];
/**
 * Joins each item's role, else its type, else its label, so translated labels don't affect the
 * results.
 */
const describe = (click: { isEditable: boolean; selectionText: string }, options = {}): string =>
  buildContextMenu(click, options, inspection)
    .map(({ role, type, label }) => role ?? type ?? label)
    .join(" ");

test.each([
  ["a field", true, "", {}, "undo separator cut copy paste separator selectAll"],
  ["a field without a menu", true, "", { editable: false }, ""],
  ["selected text", false, "word", {}, "copy selectAll separator Inspect"],
  ["selected text without a menu", false, "word", { selectable: false }, "Inspect"],
  ["anything else", false, "", {}, "Inspect"],
])("a right click on %s", (_, isEditable, selectionText, options, items) => {
  expect(describe({ isEditable, selectionText }, options)).toBe(items);
});
