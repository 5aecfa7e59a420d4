/** Page bridge of the test application: gives the page full access to `electron`. */
import { contextBridge, ipcRenderer, webUtils } from "electron";

contextBridge.executeInMainWorld({
  func: (bridge: object) => Object.assign(window, { bridge }),
  args: [{ ipcRenderer, webUtils }],
});
