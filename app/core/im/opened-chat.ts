/** Whether the user has a chat before their eyes. The main window's route tells, in a later module. */
import platform from "@/platform";

let isOpened = (_gid: string): boolean => false;

export function setOpenedChatTest(test: (gid: string) => boolean): void {
  isOpened = test;
}

/** The chat is open on the chats page; the window may be anywhere. */
export const isChatOpened = (gid: string): boolean => isOpened(gid);

/** The page waits while the main process answers: not for every message of a busy day. */
const ANSWER_HOLDS = 250;

const answers = new Map<string, { readonly value: boolean; readonly time: number }>();

function askPlatform(name: "ui.isWindowFocus" | "ui.isWindowOpenAndFocus"): boolean {
  const known = answers.get(name);
  const now = performance.now();
  if (known && now - known.time < ANSWER_HOLDS) return known.value;
  const value = platform.has(name) && Boolean(platform.call(name));
  answers.set(name, { value, time: now });
  return value;
}

export const isWindowFocused = (): boolean => askPlatform("ui.isWindowFocus");

export const isWindowOpenAndFocused = (): boolean => askPlatform("ui.isWindowOpenAndFocus");

if (typeof window !== "undefined") {
  for (const change of ["focus", "blur"]) window.addEventListener(change, () => answers.clear());
}
