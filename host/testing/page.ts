/** The page bridge of that application: hands the page everything that a bridge gets. */
import { contextBridge, ipcRenderer, webUtils } from "electron";

contextBridge.executeInMainWorld({
  func: (bridge: object) => Object.assign(window, { bridge }),
  args: [{ ipcRenderer, webUtils }],
});
