import { beforeEach, expect, test, vi } from "vitest";

const { pushes, calls } = vi.hoisted(() => ({
  pushes: new Map<string, (event: unknown, ...payload: unknown[]) => void>(),
  calls: [] as unknown[][],
}));

vi.mock("electron", () => ({
  ipcRenderer: {
    on: (channel: string, listener: () => void) => pushes.set(channel, listener),
    invoke: async (...call: unknown[]) => {
      calls.push(call);
      return { value: true };
    },
    sendSync: () => ({ value: { paths: {} } }),
  },
}));

const { shellAPI } = await import("./shell-api");
const press = (name: string) => pushes.get(`globalShortcut:execute:${name}`)?.({});

beforeEach(() => void calls.splice(0));

test("a shortcut calls its listeners until it is unregistered", async () => {
  const [first, second] = [vi.fn(), vi.fn()];
  expect(await shellAPI.globalShortcutRegister("shot", "Alt+A", first)).toBe(true);
  await shellAPI.globalShortcutRegister("shot", "Alt+B", second);
  press("shot");
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([1, 1]);

  await shellAPI.globalShortcutUnregister("shot", "Alt+B");
  press("shot");
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([2, 1]);
  expect(calls).toEqual([
    ["globalShortcut:register", "shot", "Alt+A"],
    ["globalShortcut:register", "shot", "Alt+B"],
    ["globalShortcut:unregister", "Alt+B"],
  ]);
});

test("releasing all shortcuts unregisters the latest listener of each name", async () => {
  const listener = vi.fn();
  await shellAPI.globalShortcutRegister("hide", "Alt+H", listener);
  await shellAPI.globalShortcutUnregisterAll();
  press("hide");
  expect(listener).not.toHaveBeenCalled();
  expect(calls.at(-1)).toEqual(["globalShortcut:unregisterAll"]);
});
