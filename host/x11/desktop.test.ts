/*
 * Checks monitors, shortcuts, browser bubbles and captures against a real X server without a
 * window manager. `ours` is the connection under test, while `theirs` acts as another program that
 * competes for keys or opens windows. Command-line tools change the monitors and press keys from
 * outside, and results come back through callbacks or events, which the tests collect in arrays
 * and poll where they arrive later. All tests share one display, so what one leaves open is still
 * there for the next.
 */
import { execFileSync } from "node:child_process";
import { decodePng } from "@host/image/png";
import { openDisplay } from "@root/scripts/display.mjs";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createCaptureOperations } from "./capture";
import { openConnection, type XConnection } from "./connection";
import { createDisplayOperations } from "./displays";
import { createShortcutOperations } from "./shortcuts";
import { createWindowOperations } from "./windows";

const red = 0xff0000;
const blue = 0x0000ff;

let display: Awaited<ReturnType<typeof openDisplay>>;
let ours: XConnection;
let theirs: XConnection;

/**
 * Blocks until the program has ended and throws if it fails, so its requests come before whatever
 * the test does next.
 */
const run = (program: string, ...args: string[]) =>
  execFileSync(program, args, { env: { ...process.env, DISPLAY: display.name } });

beforeAll(async () => {
  display = await openDisplay({ size: "400x200", windowManager: false });
  ours = await openConnection(display.name);
  theirs = await openConnection(display.name);
});
afterAll(() => display.stop());

test("each monitor has a position, name and number, and the primary one comes first", async () => {
  // Each monitor is given as pixels/millimetres for width and height, then its offset: 200 pixels
  // (100 mm) each way at 0,0. The asterisk below marks the primary monitor, which is created
  // second so that coming first in the result can't be due to creation order.
  run("xrandr", "--setmonitor", "left", "200/100x200/100+0+0", "screen");
  run("xrandr", "--setmonitor", "*right", "200/100x200/100+200+0", "none");
  const told: unknown[] = [];
  const displays = createDisplayOperations(ours, (_, news) => told.push(news));
  const { monitors } = await displays.readDesktop();
  expect(monitors).toMatchObject([
    { name: "right", isPrimary: true, x: 200, width: 200, height: 200 },
    { name: "left", isPrimary: false, x: 0, width: 200, height: 200 },
  ]);
  expect(new Set(monitors.map(({ id }) => id)).size).toBe(2);

  // A change between this look and the first event isn't lost.
  run("xrandr", "--delmonitor", "right");
  await displays.watchDisplays();
  // Matches the array's length too, so the removal has to be told exactly once.
  expect(told).toMatchObject([{ monitors: [{ name: "left" }] }]);
});

test("a shortcut only reaches its owner, with any state of the lock keys", async () => {
  const pressed: string[] = [];
  const shortcuts = createShortcutOperations(ours, (_, news) => pressed.push(String(news)));
  const others = createShortcutOperations(theirs, () => expect.fail("pressed for others"));
  const combination = { symbol: "q".charCodeAt(0), modifiers: ["control", "alt"] as const };
  // Copies the modifiers, because `as const` makes the list above readonly.
  const keys = { ...combination, modifiers: [...combination.modifiers] };

  expect(await shortcuts.registerShortcut("Ctrl+Alt+Q", keys)).toBe(true);
  // The server grants a key combination to one connection at a time, so the second one is refused.
  expect(await others.registerShortcut("Ctrl+Alt+Q", keys)).toBe(false);
  run("xdotool", "key", "ctrl+alt+q");
  // Num Lock stays on after this and adds a modifier to the key event, which must still count as
  // the same shortcut.
  run("xdotool", "key", "Num_Lock", "key", "ctrl+alt+q");
  // Lacks Alt, so it must not add a third entry.
  run("xdotool", "key", "ctrl+q");
  await expect.poll(() => pressed).toEqual(["Ctrl+Alt+Q", "Ctrl+Alt+Q"]);

  shortcuts.unregisterShortcut("Ctrl+Alt+Q");
  expect(await others.registerShortcut("Ctrl+Alt+Q", keys)).toBe(true);
});

test("a bubble of the browser is closed if it has opened outside the screen", async () => {
  const { readDesktop } = createDisplayOperations(ours);
  // The test's own process id stands for the browser; the windows below carry the same id.
  await createWindowOperations(ours, () => {}, readDesktop).watchEngine(process.pid);
  const closed: number[] = [];
  theirs.onEvent(({ name, wid }) => name === "ClientMessage" && closed.push(wid));
  const { client, root } = theirs;
  const open = async (left: number) => {
    const id = client.AllocID();
    // The bubbles are 50 wide. At 10 one covers 10 to 60 and is visible; at -50 it ends at 0, just
    // outside the left edge.
    client.CreateWindow(id, root, left, 0, 50, 50, 0, 0, 0, 0, { overrideRedirect: 1 });
    // The process id and role are set before the window is mapped, so they can be read as soon as
    // it appears.
    await theirs.writeNumbers(id, "_NET_WM_PID", "CARDINAL", [process.pid]);
    client.ChangeProperty(0, id, await theirs.atom("WM_WINDOW_ROLE"), 31, 8, "bubble");
    client.MapWindow(id);
    return id;
  };
  const visible = await open(10);
  const hidden = await open(-50);
  // Also fails if the visible bubble is asked to close before the hidden one.
  await expect.poll(() => closed).toEqual([hidden]);
  // Otherwise it would still be on the shared display during the next test.
  client.DestroyWindow(visible);
});

test("a covered window can be captured completely, and a screen as it is displayed", async () => {
  const { client, root } = theirs;
  for (const [color, name] of [
    [red, "below"],
    [blue, "above"],
  ] as const) {
    // Both windows get the same position and size, so the one created last covers the first
    // completely.
    const id = client.AllocID();
    client.CreateWindow(id, root, 10, 10, 100, 60, 0, 0, 0, 0, { backgroundPixel: color });
    client.ChangeProperty(0, id, await theirs.atom("WM_NAME"), 31, 8, name);
    client.MapWindow(id);
    // Waits for a reply, so the server has handled the requests above before the other connection
    // captures.
    await theirs.ask("GetInputFocus");
  }
  const capture = createCaptureOperations(ours);
  // Compares only the lowest 24 bits of the first pixel, leaving out the byte above the colour. A
  // missing pixel counts as 0, which is neither red nor blue.
  const colorOf = (file: Uint8Array | null) =>
    (decodePng(Buffer.from(file ?? []))?.pixels[0] ?? 0) & 0xffffff;
  const windows = await capture.captureWindows({ width: 50, height: 50 }, false);
  // The upper window comes first. Red for "below" shows that the picture comes from the window
  // itself, since on the screen that place is blue.
  expect(windows.map(({ title, picture }) => [title, colorOf(picture)])).toEqual([
    ["above", blue],
    ["below", red],
  ]);
  // Lies within both windows, which span 10 to 110 across and 10 to 70 down, so the screen shows
  // only the upper one here.
  const area = { x: 10, y: 10, width: 40, height: 40 };
  expect(colorOf(await capture.captureArea(area, area))).toBe(blue);
});
