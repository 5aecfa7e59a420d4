/**
 * The services of a page, in the order in which they start. Importing their modules doesn't start
 * them. `./index.ts` then loads the language and adds the menus and notices of the chats.
 */
import { startConferences } from "@/core/conference";
import { asStop, type Stop } from "@/core/events";
import { startFilesStore } from "@/core/files/files-store";
import { startActiveChat } from "@/core/im/chat-active-state";
import { startChatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { startChatMessagesStore } from "@/core/im/chat-messages-store";
import { startChatsStore } from "@/core/im/chats-store";
import { startDrawnMessages } from "@/core/im/drawn-messages";
import { startFileTransfers } from "@/core/im/file-transfers";
import { startChatTyping } from "@/core/im/im-chat-typing";
import { startIMServer } from "@/core/im/im-server";
import { startMessageFiles } from "@/core/im/message-files";
import { startMessageTexts } from "@/core/im/message-texts";
import { startUnsentWords } from "@/core/im/unsent-words";
import { startDeptsStore } from "@/core/members/depts-store";
import { startMembersStore } from "@/core/members/members-store";
import { startNotice } from "@/core/notice";
import { startAccountFiles } from "@/core/profile/account-files";
import { startServer } from "@/core/server";
import { startClosing } from "@/core/ui/close";
import { startSessionNotices } from "@/core/ui/session-notices";
import { startLinks } from "@/core/ui/url";
import { startWindowPresence } from "@/core/ui/window-presence";

/** Stores are also reset in this order at a login. Each may use those before it. */
export const startStores = (): Stop =>
  asStop(
    startMembersStore(),
    startUnsentWords(),
    startChatsStore(),
    startChatMessagesStore(),
    startFilesStore(),
    startMessageFiles(),
    startChatMessagesListStore(),
    startDeptsStore(),
    startMessageTexts(),
  );

/** Services are notified of logins, logouts and language changes in this order. */
export const startServices = (): Stop =>
  asStop(
    startStores(),
    startAccountFiles(),
    startDrawnMessages(),
    startActiveChat(),
    startNotice(),
    startChatTyping(),
    startIMServer(),
    startConferences(),
    startFileTransfers(),
    startServer(),
    startClosing(),
    startLinks(),
    startSessionNotices(),
    startWindowPresence(),
  );
