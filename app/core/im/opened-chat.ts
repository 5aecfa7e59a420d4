/** Whether the user has a chat before their eyes. The main window's route tells, in a later module. */
import platform from "@/platform";

let isOpened = (_gid: string): boolean => false;

export function setOpenedChatTest(test: (gid: string) => boolean): void {
  isOpened = test;
}

/** The chat is open on the chats page; the window may be anywhere. */
export const isChatOpened = (gid: string): boolean => isOpened(gid);

export const isWindowFocused = (): boolean =>
  platform.has("ui.isWindowFocus") && Boolean(platform.call("ui.isWindowFocus"));

export const isWindowOpenAndFocused = (): boolean =>
  platform.has("ui.isWindowOpenAndFocus") && Boolean(platform.call("ui.isWindowOpenAndFocus"));
