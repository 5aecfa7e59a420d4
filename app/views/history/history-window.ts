import { getEmojiTable } from "@/components/emoji";
import { type ChathistoryAPI, chathistoryAPI } from "@/core/chathistory-api";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { perform } from "@/core/server/perform";
import { getMenuItemsForChild } from "@/core/ui/child-menu";
import { openChildWindow } from "@/core/ui/open-child-window";
import { openUrlOfChild } from "@/core/ui/open-url-of-child";
import platform from "@/platform";
import { type ExtensionRecord, getExtensionRuntime } from "@/utils/extension-runtime";
import { zoomWindowSize } from "@/utils/page-zoom";
import type { NewestPage } from "./chat-history/newest-page";

/** API of the history window. It uses the stores and functions of the main window. */
export interface HistoryWindowAPI extends ChathistoryAPI {
  /** Gid of the initially selected chat. Can be empty. */
  readonly cgid: string;
  readonly currentUser: User | null | undefined;
  /** The app of the project management. */
  readonly kanvoExtension: ExtensionRecord | null | undefined;
  readonly emojiTable: ReturnType<typeof getEmojiTable>;
  readonly newestPage: NewestPage;
}

/**
 * Loads the newest page of a chat while the window opens. Also renders its messages, because the
 * HTML is cached in the main window.
 */
function loadNewestPage(cgid: string): NewestPage {
  const newest: NewestPage = { cgid };
  const load = async (): Promise<void> => {
    const options = { skipChatFilter: true, failOnError: true };
    const page = await chathistoryAPI.chatMessagesStore.fetchChatMessagesByPage(cgid, options);
    for (const message of page.list) {
      if (message?.isTextContent) chathistoryAPI.renderChatMessageContent(message);
    }
    newest.page = page;
  };
  // Errors are only logged, because the window requests the page again and shows the error.
  if (cgid) load().catch(console.warn);
  return newest;
}

const createAPI = (cgid: string): HistoryWindowAPI => ({
  ...chathistoryAPI,
  contextMenu: { ...chathistoryAPI.contextMenu, getContextMenuItems: getMenuItemsForChild },
  openUrl: openUrlOfChild,
  cgid,
  currentUser: getCurrentUser(),
  kanvoExtension: getExtensionRuntime()?.exts.getExt("kanvo-integrated"),
  emojiTable: getEmojiTable(),
  newestPage: loadNewestPage(cgid),
});

async function showInDialog(cgid: string): Promise<void> {
  const { showChatsHistoryDialog } = await import("./chats-history-dialog");
  showChatsHistoryDialog(cgid);
}

/**
 * Opens the history in a window of its own. If it is already open, the selected chat stays the
 * same.
 */
export function showChatsHistoryWindow(cgid = ""): Window | null {
  if (platform.isBrowser) {
    void perform(() => showInDialog(cgid));
    return null;
  }
  const width = zoomWindowSize(1000, screen.availWidth);
  return openChildWindow({
    type: "chathistory",
    features: {
      title: lang.string("chats.history.title"),
      width,
      minWidth: width,
      minHeight: zoomWindowSize(600, screen.availHeight),
      overlayIcon: "history-win.png",
      vibrancy: "popover",
    },
    createAPI: () => createAPI(cgid),
  });
}
