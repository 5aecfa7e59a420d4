import type { MouseEvent } from "react";
import type { openUrlOfChild } from "@/core/ui/open-url-of-child";

/** Opens a clicked link in the main window, so that it doesn't replace this page. */
export function followLink(event: MouseEvent, openUrl?: typeof openUrlOfChild): void {
  const { target } = event;
  const link = target instanceof Element ? target.closest("a[href], .app-link[data-url]") : null;
  if (!link) return;
  event.preventDefault();
  const url = link.getAttribute("data-url") ?? link.getAttribute("href");
  if (url) openUrl?.(url, link, event.nativeEvent);
}
