/** Whether the user has a chat before their eyes. The main window's route tells, in a later module. */
import type { Stop } from "@/core/events";
import platform from "@/platform";
import { callAll } from "@/utils/call-all";

const isNeverOpened = (_gid: string): boolean => false;
let isOpened = isNeverOpened;

export function setOpenedChatTest(test: (gid: string) => boolean): Stop {
  isOpened = test;
  return () => {
    isOpened = isNeverOpened;
  };
}

/** The chat is open on the chats page; the window may be anywhere. */
export const isChatOpened = (gid: string): boolean => isOpened(gid);

const ask = (name: "ui.isWindowFocus" | "ui.isWindowOpenAndFocus"): boolean =>
  platform.has(name) && Boolean(platform.call(name));

export const isWindowFocused = (): boolean => ask("ui.isWindowFocus");

export const isWindowOpenAndFocused = (): boolean => ask("ui.isWindowOpenAndFocus");

const followers = new Set<() => unknown>();
let isFollowing = false;

/** The listener hears when the window gets the focus or loses it. The answer ends that. */
export function onWindowFocusChange(listener: () => unknown): () => void {
  if (!isFollowing) {
    isFollowing = true;
    const tell = () => callAll([...followers]);
    for (const change of ["ui.onWindowFocus", "ui.onWindowBlur"] as const) {
      if (platform.has(change)) platform.call(change, tell);
    }
  }
  followers.add(listener);
  return () => void followers.delete(listener);
}
