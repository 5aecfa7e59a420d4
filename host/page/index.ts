/**
 * Stands in for Electron's module `electron` in the page bridge. It's part of the first script of
 * the page file, so that it's in place before anything else runs.
 */
import { reportContextMenus } from "./context-menu";
import { followDragRegion } from "./drag-region";
import { followFiles } from "./files";
import { showIcon } from "./icon";
import { cancelBrowserKeys } from "./keys";
import { guardNavigation } from "./navigation";
import { replaceNotifications } from "./notification";
import { drawMenus } from "./pop-up-menu";
import { streamSources } from "./source-stream";
import { nameShell } from "./user-agent";

export { contextBridge } from "./context-bridge";
export { webUtils } from "./files";
export { ipcRenderer } from "./ipc-renderer";

nameShell();
showIcon();
followFiles();
guardNavigation();
drawMenus();
replaceNotifications();
streamSources();
followDragRegion();
// Last, so that the page's own listeners on the document come first.
cancelBrowserKeys();
reportContextMenus();
