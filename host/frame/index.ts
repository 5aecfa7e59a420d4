/**
 * Runs in each frame from another origin: embedded pages, meetings, and the frames inside them. It
 * has its own script world, so that the frame's scripts can neither see nor imitate it.
 */
import { reportContextMenus } from "@host/page/context-menu";
import { cancelBrowserKeys } from "@host/page/keys";
import { hideLinkAddresses } from "@host/page/link-address";
import { followNewWindowLinks } from "@host/page/new-window-links";
import { followHead } from "./head";
import { keepFocusDuringMenus } from "./menu-focus";
import type { FrameReport } from "./reports";
import { keepTopLinks } from "./top-links";

/** Both are provided by the main process. */
declare const hostReport: (report: string) => void;
declare const isEmbeddedPage: boolean;

const report = (...content: FrameReport): void => hostReport(JSON.stringify(content));

cancelBrowserKeys(() => report("toggle-dev-tools"));
hideLinkAddresses();
keepFocusDuringMenus((hasFocus) => report("focus", hasFocus));
reportContextMenus((click, { screenX, screenY }) =>
  report("context-menu", click, screenX, screenY),
);
followNewWindowLinks((url, disposition) => report("new-window", url, disposition));
// Before the page's own listeners, which may start a download.
window.addEventListener("click", ({ isTrusted }) => isTrusted && report("click"), {
  capture: true,
});
// Frames inside an embedded page run this script, too.
if (isEmbeddedPage && parent === top) {
  keepTopLinks();
  followHead({
    title: (text) => report("title", text),
    icons: (addresses) => report("icons", addresses),
  });
}
