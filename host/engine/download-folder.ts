import { join } from "node:path";
import { getPath } from "@host/paths";
import { engine } from "./engine";

export const downloadFolder = (): string => join(getPath("userData"), "downloads");

/** Lets the browser store all downloads in a folder, without asking the user. */
export const collectDownloads = (): Promise<unknown> =>
  engine.browser.send("Browser.setDownloadBehavior", {
    behavior: "allowAndName",
    downloadPath: downloadFolder(),
    eventsEnabled: true,
  });
