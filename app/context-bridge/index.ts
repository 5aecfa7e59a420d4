/** Publishes `shellAPI`, `localAPI` and `tavoAPI`, the pages' only access to the main process. */
import { contextBridge } from "electron";
import { publishInPage, toBorder } from "./border";
import { localAPI } from "./local-api";
import { shellAPI } from "./shell-api";
import { tavoAPI } from "./tavo-api";

contextBridge.executeInMainWorld({
  func: publishInPage,
  args: [toBorder({ shellAPI, localAPI, tavoAPI })],
});
