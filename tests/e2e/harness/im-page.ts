/**
 * The chats without any view, for a page that has nothing but the bridge. Bundled and loaded by the
 * tests; no part of the application.
 */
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
import { setOpenedChatTest } from "@/core/im/opened-chat";
import { initLang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import * as session from "@/core/server";
import { delay } from "@/utils/delay";

let openedChat = "";
setOpenedChatTest((gid) => gid === openedChat);

let badge = 0;
subscribeUnreadMessagesChange((total) => {
  badge = total;
});

/** A message as a test compares it. */
export type Seen = readonly [index: number, gid: string, content: string | undefined];

const members = {
  ready: initLang(),
  ...session,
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

  /** Comes back after each lost line, as the application does. */
  async stayOnline(): Promise<void> {
    for (;;) {
      const user = getCurrentUser();
      if (user && !user.isOnline && !user.isLogging) {
        await session.reconnect().catch(() => {});
      }
      await delay(50);
    }
  },

  /** Unread messages, as a badge shows them. */
  getBadge: () => badge,

  /** What a view would draw of each message. */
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

  /** Everything that this client has missed is here. */
  isSettled(): boolean {
    const isOnline = getCurrentUser()?.isOnline ?? false;
    return (
      isOnline && chatMessagesStore.isReady && chatMessagesStore.catchUp.syncPoint.held.length === 0
    );
  },

  /** Loads a chat back to a message. */
  async showFrom(gid: string, index: number): Promise<void> {
    while ((chatMessagesListStore.getList(gid).list[0] ?? 0) > index) {
      if (!(await chatMessagesListStore.loadMoreList(gid, 100))) break;
    }
  },

  openChat(gid: string): void {
    openedChat = gid;
    chatMessagesListStore.getList(gid);
  },

  /** What a chat shows: its list, then what is unsent. */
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
