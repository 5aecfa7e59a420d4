/** What becomes of a window that a page asks for. */
import type { HandlerDetails } from "electron";
import { chooseExternalAction } from "@/main/external-address";
import { isInFolder, readWindowQuery } from "./window-url";

/** Embedded pages count until a window has taken them in: from then on its page decides. */
export type Asker = "window" | "embedded";

export type WindowRequestAnswer =
  /** Becomes a child of the main window. */
  | "openChild"
  /** The main window's page opens the address within the application. */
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
