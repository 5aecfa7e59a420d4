/** Decides what happens when a page requests a new window. */
import type { HandlerDetails } from "electron";
import { chooseExternalAction } from "@/main/external-address";
import { isInFolder, readWindowQuery } from "./window-url";

/** "embedded" is an embedded page that isn't attached to an application window yet. */
export type Asker = "window" | "embedded";

export type WindowRequestAnswer =
  /** Opens a child window of the main window. */
  | "openChild"
  /** Sends the address to the main window's page, which opens it. */
  | "tellMainPage"
  | "openInBrowser"
  | "deny";

type Request = Pick<HandlerDetails, "url" | "disposition">;

export function answerWindowRequest(
  asker: Asker,
  { url, disposition }: Request,
  applicationFolder: string,
): WindowRequestAnswer {
  switch (asker) {
    case "embedded":
      return chooseExternalAction(url, "embedded") === "open" ? "openInBrowser" : "deny";
    case "window": {
      if (disposition === "foreground-tab") return "tellMainPage";
      const isOwnPage = isInFolder(url, applicationFolder) && readWindowQuery(url).name !== "";
      return disposition === "new-window" && isOwnPage ? "openChild" : "deny";
    }
  }
}
