import { beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { bridge } from "@/platform/testing/bridge";

const calls: unknown[][] = [];
const record =
  (name: string, answer?: unknown) =>
  (...args: unknown[]): unknown => {
    calls.push([name, ...args]);
    return answer;
  };
const { shellAPI, tavoAPI } = bridge;
const pushes = new Map<string, (event: object, ...payload: unknown[]) => void>();
const on = (name: string) => (listener: (event: object) => void) => pushes.set(name, listener);

const window = { isMinimized: false, isVisible: true, size: [748, 510] };
Object.assign(shellAPI.currentWindow, {
  isMinimized: () => window.isMinimized,
  isVisible: () => window.isVisible,
  getSize: () => window.size,
  setSkipTaskbar: async () => {},
  ...Object.fromEntries(
    ["hide", "show", "focus", "restore", "setMinimumSize", "setSize"].map((name) => [
      name,
      record(name),
    ]),
  ),
});

const onFocus: (() => unknown)[] = [];
const onWindowFocus = (listener: () => unknown) => onFocus.push(listener);
Object.assign(shellAPI, { hasFocus: async () => false, onWindowFocus });
Object.assign(shellAPI.ipc.on, { "app.window.willClose": on("willClose") });
Object.assign(tavoAPI, {
  closeWindow: record("close"),
  setTrayTooltip: record("tooltip"),
  flashTray: record("flash"),
  setTrayTitle: record("title"),
});

const { platform } = await import("@/platform");
const { default: config } = await import("@/config");
const { ui, sound } = platform.modules;
platform.init({ config });

const closeByPerson = (): void => pushes.get("willClose")?.({}, "close");
const closed = ["close", "main-1", true];

beforeEach(() => {
  calls.length = 0;
  ui.setWindowRequestCloseHandler();
  ui.setWindowBeforeCloseHandler();
  ui.setWindowCloseCheck();
});

test("a window closes after its page has agreed and cleaned up, also if the clean-up fails", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  closeByPerson();
  const reasons: unknown[] = [];
  ui.setWindowRequestCloseHandler((reason) => reasons.push(reason) > 1);
  closeByPerson();
  await vi.waitFor(() => expect(reasons).toEqual(["close"]));
  ui.setWindowCloseCheck(async () => false);
  closeByPerson();
  await vi.waitFor(() => expect(reasons).toHaveLength(2));
  await ui.confirmToCloseWindow();
  expect(calls).toEqual([]);

  ui.setWindowCloseCheck();
  ui.setWindowBeforeCloseHandler(async () => {
    calls.push(["log out"]);
    throw new Error("offline");
  });
  closeByPerson();
  await vi.waitFor(() => expect(calls).toEqual([["hide"], ["log out"], closed]));
});

test("two requests to close ask the user once and log out once", async () => {
  let agree = (_mayClose: boolean): void => {};
  const check = vi.fn(() => new Promise<boolean>((resolve) => (agree = resolve)));
  ui.setWindowCloseCheck(check);
  const both = [ui.confirmToCloseWindow(), ui.confirmToCloseWindow()];
  agree(true);
  await Promise.all(both);
  expect(check).toHaveBeenCalledOnce();
  expect(calls).toEqual([["hide"], closed]);
});

test.each([
  ["minimize", 0, true, [["hide"]]],
  ["close", 1, false, [["hide"], closed]],
  ["", 2, false, []],
])("the question on closing is answered %j", async (answer, response, checkboxChecked, done) => {
  Object.assign(shellAPI, { showMessageBox: async () => ({ response, checkboxChecked }) });
  const callback = vi.fn((choice: string) => choice);
  const question = { message: "?", buttons: ["a", "b", "c"] as const, callback };
  expect(await ui.showQuitConfirmDialog(question)).toBe(answer);
  expect(callback).toHaveBeenCalledWith(answer, checkboxChecked);
  await vi.waitFor(() => expect(calls).toEqual(done));
});

test.each([
  ["minimised", { isMinimized: true, isVisible: true }, [["restore"], ["focus"]]],
  ["behind others", { isMinimized: false, isVisible: true }, [["focus"]]],
  ["hidden", { isMinimized: false, isVisible: false }, [["show"]]],
])("a window that is %s is brought to the front", async (_, state, done) => {
  Object.assign(window, state);
  await ui.showAndFocusWindow();
  expect(calls).toEqual(done);
});

test.each([
  [0.8, [748, 510], "0.8"],
  [1.5, [1122, 765], "1.5"],
  [2, [1400, 800], "2"],
  [0, [748, 510], "1"],
])("zoomed by %d, the page has space, but stays on the screen", async (factor, size, zoom) => {
  vi.spyOn(screen, "availWidth", "get").mockReturnValue(1400);
  vi.spyOn(screen, "availHeight", "get").mockReturnValue(800);
  window.size = [800, 500];
  await ui.setZoomFactor(factor);
  const grown = ["setSize", Math.max(800, size[0] ?? 0), size[1]];
  expect(calls).toEqual([["setMinimumSize", ...size], grown]);
  expect(document.documentElement.style.zoom).toBe(zoom);
  expect(ui.getZoomFactor()).toBe(Number(zoom));
});

test("a dialog of the page doesn't count as another program", async () => {
  const focusWindow = () => onFocus.forEach((listener) => void listener());
  focusWindow();
  expect(await ui.isOtherProgramFocused()).toBe(true);
  const field = Object.assign(document.createElement("input"), { type: "file" });
  field.onclick = (event) => event.preventDefault();
  document.body.append(field);
  field.click();
  expect(await ui.isOtherProgramFocused()).toBe(false);
  focusWindow();
  expect(await ui.isOtherProgramFocused()).toBe(true);
});

test("the tooltip of the tray icon contains the user and the number of messages", async () => {
  await platform.call("notify.updateTrayIcon", "Mia", true);
  expect(calls).toEqual([
    ["tooltip", "main-1", "Mia"],
    ["flash", "main-1", true],
    ["title", "main-1", ""],
  ]);
  expect(platform.has("ui.isOpenAtLogin")).toBe(false);
  expect(platform.has("ui.setOpenAtLogin")).toBe(true);
});

test("each sound has one player, which is used again", async () => {
  // Browsers only play sounds after the user has interacted with the page.
  await userEvent.click(document.documentElement);
  const play = vi.spyOn(HTMLAudioElement.prototype, "play");
  sound.init(`${location.origin}/media/sound`);
  sound.play("ring");
  sound.play("ring");
  platform.call("notify.playSound");
  await Promise.all(play.mock.results.map(({ value }) => value));
  const players = [...document.querySelectorAll<HTMLAudioElement>("#sound-audios > audio")];
  expect(players.map(({ id }) => id)).toEqual(["sound-ring", "sound-message"]);
  expect(players.map(({ currentSrc }) => currentSrc.replace(/.*\//, ""))).toEqual([
    "ring.ogg",
    "message.ogg",
  ]);
});
