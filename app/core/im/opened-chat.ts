/**
 * Determines whether a chat is open. The main window registers the function, because the route
 * belongs to a later module.
 */
import { asStop, type Stop } from "@/core/events";
import platform from "@/platform";

type ReadOpenedChat = () => string | null | undefined;

const nothing: ReadOpenedChat = () => null;
let readOpened = nothing;

export function setOpenedChatSource(read: ReadOpenedChat): Stop {
  readOpened = read;
  return () => {
    readOpened = nothing;
  };
}

/** Returns the gid of the chat that is open on the chats page, even if the window isn't visible. */
export const getOpenedChat = (): string | null => readOpened() || null;

export const isChatOpened = (gid: string): boolean => gid === readOpened();

const ask = (name: "ui.isWindowFocus" | "ui.isWindowOpenAndFocus"): boolean =>
  platform.has(name) && Boolean(platform.call(name));

export const isWindowFocused = (): boolean => ask("ui.isWindowFocus");

export const isWindowOpenAndFocused = (): boolean => ask("ui.isWindowOpenAndFocus");

const FOCUS_CHANGES = ["ui.onWindowFocus", "ui.onWindowBlur"] as const;

export const onWindowFocusChange = (listener: () => unknown): Stop =>
  asStop(
    ...FOCUS_CHANGES.filter(platform.has).map((change) => platform.call(change, () => listener())),
  );
