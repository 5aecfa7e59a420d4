import { beforeEach, expect, test, vi } from "vitest";
import { bridge } from "@/platform/testing/bridge";
import "@/utils/console-style";

/** Accelerators that are already registered; registering them again fails. */
const taken = new Set<string>();

Object.assign(bridge.shellAPI, {
  globalShortcutRegister: async (_name: string, keys: string) =>
    !taken.has(keys) && Boolean(taken.add(keys)),
  globalShortcutUnregister: async (_name: string, keys: string) => void taken.delete(keys),
});

const { shortcut } = await import("./shortcut");
const nothing = () => {};

beforeEach(() => {
  taken.clear();
  vi.spyOn(console, "warn").mockReturnValue();
  vi.spyOn(console, "groupCollapsed").mockReturnValue();
});

test("the later of two quick changes is kept, and a quick release removes the shortcut", async () => {
  shortcut.registerGlobalShortcut("shot", "Alt+A", nothing);
  await shortcut.registerGlobalShortcut("shot", "Alt+B", nothing);
  expect([...taken]).toEqual(["Alt+B"]);
  shortcut.registerGlobalShortcut("shot", "Alt+C", nothing);
  await shortcut.unregisterGlobalShortcut("shot");
  expect([...taken]).toEqual([]);
});

test("a refused shortcut stays with the program that has it", async () => {
  taken.add("Alt+A");
  await shortcut.registerGlobalShortcut("shot", "Alt+A", nothing);
  await shortcut.unregisterGlobalShortcut("shot");
  expect([...taken]).toEqual(["Alt+A"]);
});
