import type { ContextMenuClick } from "@host/page/context-menu";
import type { Disposition } from "@host/page/new-window-links";

/** What the script in a frame reports to the main process. */
export type FrameReport =
  | ["context-menu", click: ContextMenuClick, screenX: number, screenY: number]
  | ["click"]
  | ["focus", hasFocus: boolean]
  | ["new-window", url: string, disposition: Disposition]
  | ["toggle-dev-tools"]
  /** Title and icons are those of an embedded page. */
  | ["title", text: string]
  | ["icons", addresses: string[]];

/** Name of the function through which the script reports, and of its script world. */
export const REPORT = "hostReport";
export const WORLD = "host";
