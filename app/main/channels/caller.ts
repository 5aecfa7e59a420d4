/** Who calls from a page, and whether the channel table lets them. */
import type { BrowserWindow, WebContents } from "electron";
import type { Call, Caller } from "@/constants/channels";
import type { TavrixApp } from "@/main/application";
import type { AppBaseWindow } from "@/main/windows/base-window";
import { AppChildWindow } from "@/main/windows/child-window";
import { isPageFile, OVERLAY_FILE, PAGE_FILE } from "@/main/windows/window-url";

export interface CallingPage {
  readonly kind: Caller;
  readonly contents: WebContents;
  /** None once the window has closed, while the page's last calls still arrive. */
  readonly window: AppBaseWindow | null;
  readonly nativeWindow: BrowserWindow | null;
}

/** The frame that calls; one inside another page has a parent. */
interface CallingFrame {
  readonly url: string;
  readonly parent: unknown;
}

/** Why a call is refused, in a word for the log; null when it may pass. */
export function findRefusal(
  { callers }: Pick<Call, "callers">,
  kind: Caller | null,
  frame: CallingFrame | null,
  folder: string,
): string | null {
  if (!kind) return "unknown window";
  // A page that has gone in the meantime leaves no frame behind.
  if (frame?.parent) return "embedded frame";
  const file = kind === "overlay" ? OVERLAY_FILE : PAGE_FILE;
  if (frame && !isPageFile(frame.url, folder, file)) return "foreign page";
  return callers.includes(kind) ? null : "not allowed";
}

export type PageOwner = Pick<TavrixApp, "findWindowOfPage" | "screenCapture">;

/** Pages that were ours when they called before: their windows may have closed by now. */
const knownPages = new WeakMap<WebContents, Caller>();

export function findCaller(application: PageOwner, contents: WebContents): CallingPage | null {
  const overlay = application.screenCapture.findOverlay(contents);
  if (overlay) return { kind: "overlay", contents, window: null, nativeWindow: overlay };
  const window = application.findWindowOfPage(contents);
  if (!window) {
    const kind = knownPages.get(contents);
    return kind ? { kind, contents, window, nativeWindow: null } : null;
  }
  const kind = window instanceof AppChildWindow ? "child" : "main";
  knownPages.set(contents, kind);
  return { kind, contents, window, nativeWindow: window.nativeWindow };
}
