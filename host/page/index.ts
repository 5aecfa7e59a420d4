/**
 * Replaces the module `electron` in the page bridge. It is part of the page file's first script, so
 * that everything is in place before other scripts run.
 */
import { reportContextMenus } from "./context-menu";
import { followDragRegion } from "./drag-region";
import { followFiles } from "./files";
import { showIcon } from "./icon";
import { host } from "./ipc-renderer";
import { cancelBrowserKeys } from "./keys";
import { hideLinkAddresses } from "./link-address";
import { guardNavigation } from "./navigation";
import { replaceNotifications } from "./notification";
import { drawMenus } from "./pop-up-menu";
import { streamSources } from "./source-stream";
import { nameShell } from "./user-agent";
import { defineWebview } from "./webview";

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
defineWebview();
// Registered last, so that the page's listeners run first.
cancelBrowserKeys(() => host.send("toggle-dev-tools"));
reportContextMenus((click) => host.send("context-menu", click));
hideLinkAddresses();
