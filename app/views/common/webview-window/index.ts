import type { CSSProperties } from "react";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { openChildWindow } from "@/core/ui/open-child-window";
import { openUrlOfChild } from "@/core/ui/open-url-of-child";
import type { PageClient } from "@/views/common/webview/client";
import type { WebviewOptions } from "@/views/common/webview-frame";
import { getTargetWindow, type WindowFeatures } from "@/window-bridge";

export interface WebviewWindowOptions {
  /** One window for each id. */
  readonly id: string;
  /** An address, or a function that returns it when the window opens. */
  readonly source: string | (() => string | null);
  /** Shown instead of the page's titles. */
  readonly title?: string;
  readonly favicon?: string;
  /** "dark" or "light". By default, the window has the main window's theme. */
  readonly theme?: string;
  readonly titleBarStyle?: CSSProperties;
  readonly options?: WebviewOptions;
  readonly windowOptions?: WindowFeatures;
}

export interface WebviewAPI
  extends PageClient,
    Pick<WebviewWindowOptions, "favicon" | "title" | "theme" | "titleBarStyle"> {
  readonly sourceUrl: string;
  readonly webviewOptions: WebviewOptions | undefined;
}

/** Shows a web page in a window of its own. Also returns a window that was already open. */
export function openWebviewWindow({
  id,
  source,
  options: webviewOptions,
  windowOptions,
  ...look
}: WebviewWindowOptions): Window | null {
  const sourceUrl = typeof source === "function" ? source() : source;
  if (!sourceUrl) return null;
  const opened = openChildWindow({
    type: "webview",
    id,
    features: {
      title: [lang.string("file.preview"), look.title].filter(Boolean).join(" - "),
      minWidth: 1024,
      minHeight: 700,
      width: 1024,
      height: 700,
      overlayIcon: "webview-win.png",
      maximize: true,
      ...windowOptions,
    },
    createAPI: (): WebviewAPI => ({
      ...look,
      sourceUrl,
      webviewOptions,
      getCurrentUser,
      openUrl: openUrlOfChild,
    }),
  });
  return opened ?? getTargetWindow(`webview__id__${id}`) ?? null;
}
