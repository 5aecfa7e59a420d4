import { type ChathistoryAPI, chathistoryAPI } from "@/core/chathistory-api";

/** What embedded pages need of the main window. */
export type PageClient = Pick<ChathistoryAPI, "getCurrentUser" | "openUrl">;

/** A web page window has no session and no commands of its own. */
export const getClient = (): PageClient => window.webviewAPI ?? chathistoryAPI;
