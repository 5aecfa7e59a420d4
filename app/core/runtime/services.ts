/** The services of a page, in the order in which they start. */
import { asStop, type Stop } from "@/core/events";
import { startFilesStore } from "@/core/files/files-store";
import { startChatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { startChatMessagesStore } from "@/core/im/chat-messages-store";
import { startChatsStore } from "@/core/im/chats-store";
import { startMessageFiles } from "@/core/im/message-files";
import { startDeptsStore } from "@/core/members/depts-store";
import { startMembersStore } from "@/core/members/members-store";

/** At a login they are reset in this order, too: each builds on those before it. */
export const startStores = (): Stop =>
  asStop(
    startMembersStore(),
    startChatsStore(),
    startChatMessagesStore(),
    startFilesStore(),
    startMessageFiles(),
    startChatMessagesListStore(),
    startDeptsStore(),
  );
