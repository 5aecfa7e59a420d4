import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { registerShortcut, releaseShortcuts, unregisterAllShortcuts } from "./shortcuts";

const taken = vi.hoisted(() => new Map<string, () => void>());

vi.mock("electron", () => ({
  globalShortcut: {
    register: (keys: string, press: () => void) =>
      !taken.has(keys) && Boolean(taken.set(keys, press)),
    unregister: (keys: string) => taken.delete(keys),
    unregisterAll: () => taken.clear(),
  },
}));

test.each([
  ["closes", (page: EventEmitter) => page.emit("destroyed")],
  ["loads anew", releaseShortcuts],
])("when a page %s, the next page has its shortcuts until it registers them again", (_, leave) => {
  unregisterAllShortcuts();
  const page = Object.assign(new EventEmitter(), { id: 1 });
  const other = Object.assign(new EventEmitter(), { id: 2 });
  const press = vi.fn();
  registerShortcut(page, "Alt+A", () => press("page"));
  registerShortcut(page, "Alt+B", () => press("page"));
  registerShortcut(other, "Alt+B", () => press("other"));
  taken.get("Alt+B")?.();
  leave(page);
  taken.get("Alt+B")?.();
  expect([...taken.keys()]).toEqual(["Alt+B"]);
  registerShortcut(page, "Alt+B", () => press("again"));
  taken.get("Alt+B")?.();
  expect(press.mock.calls).toEqual([["page"], ["other"], ["again"]]);
});
