/** The page bridge of that application: hands the page everything that a bridge gets. */
import { contextBridge, ipcRenderer, webUtils } from "electron";

contextBridge.exposeInMainWorld("bridge", { ipcRenderer, webUtils, list: [1, { deep: true }] });
