import { EventEmitter } from "node:events";
import { expect, test, vi } from "vitest";
import { registerShortcut, releaseShortcuts } from "./shortcuts";

const taken = vi.hoisted(() => new Set<string>());

vi.mock("electron", () => ({
  globalShortcut: {
    register: (keys: string) => !taken.has(keys) && Boolean(taken.add(keys)),
    unregister: (keys: string) => taken.delete(keys),
  },
}));

test.each([
  ["closes", (page: EventEmitter) => page.emit("destroyed")],
  ["loads anew", releaseShortcuts],
])("a page that %s releases its own shortcuts only", (_, leave) => {
  taken.clear();
  const [page, other] = [new EventEmitter(), new EventEmitter()];
  registerShortcut(page, "Alt+A", () => {});
  registerShortcut(other, "Alt+B", () => {});
  registerShortcut(page, "Alt+B", () => {});
  leave(page);
  expect([...taken]).toEqual(["Alt+B"]);
});
