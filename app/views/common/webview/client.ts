import { type ChathistoryAPI, chathistoryAPI } from "@/core/chathistory-api";

/** What embedded pages need of the main window. */
export type PageClient = Pick<ChathistoryAPI, "getCurrentUser" | "openUrl">;

declare global {
  interface Window {
    /** Only in a web page window, which has no session and no commands of its own. */
    readonly webviewAPI?: PageClient;
  }
}

export const getClient = (): PageClient => window.webviewAPI ?? chathistoryAPI;
