/** Identifies the page that sends a call and checks its permission in the channel table. */
import type { BrowserWindow, WebContents } from "electron";
import type { Call, Caller } from "@/constants/channels";
import type { TavrixApp } from "@/main/application";
import type { AppBaseWindow } from "@/main/windows/base-window";
import { AppChildWindow } from "@/main/windows/child-window";
import { isPageFile, OVERLAY_FILE, PAGE_FILE } from "@/main/windows/window-url";

export interface CallingPage {
  readonly kind: Caller;
  readonly contents: WebContents;
  /** Null once the window has closed: the page's last calls can still arrive after that. */
  readonly window: AppBaseWindow | null;
  readonly nativeWindow: BrowserWindow | null;
}

/** The frame that sends the call. Only embedded frames have a parent. */
interface CallingFrame {
  readonly url: string;
  readonly parent: unknown;
}

/** Returns the reason for refusing a call, for the log, or null if it is allowed. */
export function findRefusal(
  { callers }: Pick<Call, "callers">,
  kind: Caller | null,
  frame: CallingFrame | null,
  folder: string,
): string | null {
  if (!kind) return "unknown window";
  // The frame is null when the page has been unloaded in the meantime.
  if (frame?.parent) return "embedded frame";
  const file = kind === "overlay" ? OVERLAY_FILE : PAGE_FILE;
  if (frame && !isPageFile(frame.url, folder, file)) return "foreign page";
  return callers.includes(kind) ? null : "not allowed";
}

export type PageOwner = Pick<TavrixApp, "findWindowOfPage" | "screenCapture">;

/** Remembers pages whose windows may have closed by the time their last calls arrive. */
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
