/**
 * Stands in for Electron's module `electron` in the page bridge. It's part of the first script of
 * the page file, so that it's in place before anything else runs.
 */

import { guardNavigation } from "./navigation";
import { showTitleKey } from "./title";

export { contextBridge } from "./context-bridge";
export { ipcRenderer } from "./ipc-renderer";

showTitleKey();
guardNavigation();
