import { useMemo } from "react";
import { type ChathistoryAPI, chathistoryAPI } from "@/core/chathistory-api";
import { isChatFile } from "./page-rights";

/** The functions of the main window that embedded pages need. */
export type PageClient = Pick<ChathistoryAPI, "getCurrentUser" | "openUrl">;

/** Web page windows have no session and no commands, and use those of the main window. */
export const getClient = (): PageClient => window.webviewAPI ?? chathistoryAPI;

/** The result is kept, because it would change when the user logs out. */
export const useIsChatFile = (address: string): boolean =>
  useMemo(() => isChatFile(address, getClient().getCurrentUser()), [address]);
