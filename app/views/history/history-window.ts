import { getEmojiTable } from "@/components/emoji";
import { type ChathistoryAPI, chathistoryAPI } from "@/core/chathistory-api";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { getMenuItemsForChild } from "@/core/ui/child-menu";
import { openChildWindow } from "@/core/ui/open-child-window";
import { openUrlOfChild } from "@/core/ui/open-url-of-child";
import platform from "@/platform";
import type { NewestPage } from "./chat-history/newest-page";

/** All that the history window knows: the main window's own stores and functions. */
export interface HistoryWindowAPI extends ChathistoryAPI {
  /** The chat that is shown first; may be empty. */
  readonly cgid: string;
  readonly currentUser: User | null | undefined;
  readonly kanvoExtension: undefined;
  readonly emojiTable: ReturnType<typeof getEmojiTable>;
  readonly newestPage: NewestPage;
}

/** Messages are rendered here anyway, so that is done while the window opens, too. */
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
  // The window asks again, and says what is wrong.
  if (cgid) load().catch(console.warn);
  return newest;
}

const createAPI = (cgid: string): HistoryWindowAPI => ({
  ...chathistoryAPI,
  contextMenu: { ...chathistoryAPI.contextMenu, getContextMenuItems: getMenuItemsForChild },
  openUrl: openUrlOfChild,
  cgid,
  currentUser: getCurrentUser(),
  kanvoExtension: undefined,
  emojiTable: getEmojiTable(),
  newestPage: loadNewestPage(cgid),
});

async function showInDialog(cgid: string): Promise<void> {
  const { showChatsHistoryDialog } = await import("./chats-history-dialog");
  showChatsHistoryDialog(cgid);
}

/** Shows the history in a window of its own. One that is open keeps its chat. */
export function showChatsHistoryWindow(cgid = ""): Window | null {
  if (platform.isBrowser) {
    showInDialog(cgid).catch(console.error);
    return null;
  }
  return openChildWindow({
    type: "chathistory",
    features: {
      title: lang.string("chats.history.title"),
      width: 1000,
      minWidth: 1000,
      minHeight: 600,
      overlayIcon: "history-win.png",
      vibrancy: "popover",
    },
    createAPI: () => createAPI(cgid),
  });
}
