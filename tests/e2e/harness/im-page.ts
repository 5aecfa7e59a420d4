/** The chat modules without any interface. Tests load this bundle into an empty page. */
import config from "@/config";
import { db, initUserDatabase } from "@/core/db";
import { downloadFile } from "@/core/files/files-network";
import { filesStore } from "@/core/files/files-store";
import { getChatMessageSummaryText, renderChatMessageContent } from "@/core/im/chat-message-helper";
import { ChatMessageImageObtainer } from "@/core/im/chat-message-image-obtainer";
import { subscribeUnreadMessagesChange } from "@/core/im/chat-message-notice";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { searchChatsMessagesInDatabase } from "@/core/im/chat-messages-search";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import * as im from "@/core/im/im-server";
import { setOpenedChatSource } from "@/core/im/opened-chat";
import { initLang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { startServices } from "@/core/runtime/services";
import * as session from "@/core/server";
import { delay } from "@/utils/delay";

startServices();

let openedChat = "";
setOpenedChatSource(() => openedChat);

let badge = 0;
subscribeUnreadMessagesChange((total) => {
  badge = total;
});

/** The parts of a message that tests compare. */
export type Seen = readonly [index: number, gid: string, content: string | undefined];

const members = {
  ready: initLang(),
  ...session,
  config,
  im,
  db,
  initUserDatabase,
  chatsStore,
  chatMessagesStore,
  chatMessagesListStore,
  filesStore,
  downloadFile,
  ChatMessageImageObtainer,
  searchChatsMessagesInDatabase,

  /** Reconnects after each lost connection, like the application. */
  async stayOnline(): Promise<void> {
    for (;;) {
      const user = getCurrentUser();
      if (user && !user.isOnline && !user.isLogging) {
        await session.reconnect().catch(() => {});
      }
      await delay(50);
    }
  },

  /** The number of unread messages on the badge. */
  getBadge: () => badge,

  /** The HTML and the summary of each message. */
  draw(gid: string): readonly { readonly html: string; readonly summary: string }[] {
    const { list } = chatMessagesListStore.getList(gid);
    return chatMessagesStore.getMessages(list, gid, "index").flatMap((message) => {
      if (!message) return [];
      const { imageContent, fileContent, codeContent, objectContent, emotionContent } = message;
      JSON.stringify([imageContent, fileContent, codeContent, objectContent, emotionContent]);
      const html = renderChatMessageContent(message);
      return [{ html, summary: getChatMessageSummaryText(message) }];
    });
  },

  /** All missed messages have been loaded. */
  isSettled(): boolean {
    const isOnline = getCurrentUser()?.isOnline ?? false;
    return (
      isOnline && chatMessagesStore.isReady && chatMessagesStore.catchUp.syncPoint.held.length === 0
    );
  },

  /** Loads older messages of a chat until this index. */
  async showFrom(gid: string, index: number): Promise<void> {
    while ((chatMessagesListStore.getList(gid).list[0] ?? 0) > index) {
      if (!(await chatMessagesListStore.loadMoreList(gid, 100))) break;
    }
  },

  openChat(gid: string): void {
    openedChat = gid;
    chatMessagesListStore.getList(gid);
  },

  /** The messages in a chat's list, and the unsent ones. */
  shown(gid: string): { readonly list: readonly Seen[]; readonly unsent: readonly string[] } {
    const { list, localMessages } = chatMessagesListStore.getList(gid);
    const messages = chatMessagesStore.getMessages(list, gid, "index");
    return {
      list: messages.flatMap((message) =>
        message ? [[message.index, message.gid, message.content] as const] : [],
      ),
      unsent: chatMessagesStore
        .getMessages(localMessages)
        .map((message) => `${message?.content}: ${message?.isSendFailed ? "failed" : "sending"}`),
    };
  },

  async saved(gid: string): Promise<readonly Seen[]> {
    await chatMessagesStore.unsaved.flush();
    const rows = (await db.messages?.where("cgid").equals(gid).toArray()) ?? [];
    return rows
      .map(({ index, gid: own, content }) => [Number(index), `${own}`, `${content}`] as const)
      .sort(([a], [b]) => a - b);
  },
};

export type TestPage = typeof members;

declare global {
  var $setDebugLogLevel: (level: number) => number;
  var imPage: TestPage;
}
globalThis.imPage = members;
