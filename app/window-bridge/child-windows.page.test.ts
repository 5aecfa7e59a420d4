/*
 * Tests the child window registry through the functions it installs on `window`. The tests play
 * the main process: they catch the listener for the closed-window event and call it themselves.
 * The registry is module state and `initMainWindow` has an effect only once, so all cases share
 * one registry, one listener and the counts of unreported closings.
 */
import { expect, test, vi } from "vitest";
import { remoteEvents } from "@/constants/remote-events";
import { events } from "@/core/events";
import { bridge } from "@/platform/testing/bridge";
import { exposeInWindow, initMainWindow } from ".";

type ReportClosed = (event: null, name: string) => void;

let reportClosed: ReportClosed = () => {};

// Must run before the first `initMainWindow`, since later calls return early and never subscribe
// again.
Object.assign(bridge.shellAPI.ipc.on, {
  [remoteEvents.EVENT_CHILD_WINDOW_CLOSED]: (listener: ReportClosed) => {
    reportClosed = listener;
  },
});

test.each<[string, [code: number | undefined, reason: string, unexpected: boolean], boolean]>([
  ["a logout", [undefined, "logout", false], true],
  ["a kick-off", [1000, "USER_KICKOFF", false], true],
  ["a lost connection", [1006, "", true], false],
  ["a server that stopped answering", [4000, "PING_TIMEOUT", false], false],
])("child windows after %s", (_, close, areGone) => {
  initMainWindow();
  const destroy = vi.fn(async () => {});
  // With `shellAPI` present and `closed` false, the registry calls `destroy`, whose result must be
  // a promise because `catch` is chained to it.
  const child = { closed: false, shellAPI: { currentWindow: { destroy } } };
  window.$setChildWindow?.("gallery__id__1", child as unknown as Window);
  // The cast lets a row of the table be spread into the typed event, and `call` keeps `events` as
  // `this`.
  (events.emit as (name: string, ...args: unknown[]) => void).call(
    events,
    "server.user.logout",
    null,
    ...close,
  );
  expect(destroy).toHaveBeenCalledTimes(areGone ? 1 : 0);
  expect(window.$hasChildWindow?.("gallery__id__1")).toBe(!areGone);
});

test("a closed window is removed together with its object, but not one that was opened again", () => {
  initMainWindow();
  const name = "mindmap__id__a";
  const isKnown = () => [window.$hasChildWindow?.(name), "mindmapAPI_a" in window];
  // The report may come before the opener sees the window as closed.
  const open = () => {
    window.$setChildWindow?.(name, { closed: false } as Window);
    exposeInWindow(window, "mindmapAPI_a", {});
  };
  open();
  reportClosed(null, name);
  expect(isKnown()).toEqual([false, false]);
  open();
  // Replacing the unreported window counts one outstanding report. The next report only uses up
  // that count, and the one after it removes the new window.
  open();
  reportClosed(null, name);
  expect(isKnown()).toEqual([true, true]);
  reportClosed(null, name);
  expect(isKnown()).toEqual([false, false]);
});

test("the page of a closed window is unmounted once, also if another window has the same name", () => {
  initMainWindow();
  const name = "chathistory";
  const open = () => {
    const unmount = vi.fn();
    window.$setChildWindow?.(name, { closed: false } as Window);
    window.$setChildPage?.(name, { unmount, getFocusTime: () => 0, showMessager: () => {} });
    return unmount;
  };
  const first = open();
  expect(first).not.toHaveBeenCalled();
  // Setting the window removes its predecessor and ends that page. So the window has to be set
  // before its page, or the new page would be ended instead.
  const second = open();
  expect(first).toHaveBeenCalledOnce();
  reportClosed(null, name);
  expect(second).not.toHaveBeenCalled();
  reportClosed(null, name);
  expect(second).toHaveBeenCalledOnce();
});
