import { expect, test, vi } from "vitest";
import "@/platform/testing/bridge";
import { events } from "@/core/events";
import { initMainWindow } from ".";

test.each<[string, [code: number | undefined, reason: string, unexpected: boolean], boolean]>([
  ["a logout", [undefined, "logout", false], true],
  ["a kick-off", [1000, "USER_KICKOFF", false], true],
  ["a dropped line", [1006, "", true], false],
  ["a line that fell silent", [4000, "PING_TIMEOUT", false], false],
])("child windows after %s", (_, close, areGone) => {
  initMainWindow();
  const destroy = vi.fn(async () => {});
  const child = { closed: false, shellAPI: { currentWindow: { destroy } } };
  window.$setChildWindow?.("gallery__id__1", child as unknown as Window);
  (events.emit as (name: string, ...args: unknown[]) => void).call(
    events,
    "server.user.logout",
    null,
    ...close,
  );
  expect(destroy).toHaveBeenCalledTimes(areGone ? 1 : 0);
  expect(window.$hasChildWindow?.("gallery__id__1")).toBe(!areGone);
});
