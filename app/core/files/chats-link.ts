/**
 * The files' way to the chats. These send and show files and so build on them; they register here when
 * they start.
 */
import type { Stop } from "@/core/events";
import type { ChatMessage } from "@/core/im/chat-message";
import type { ChatMessagesStore } from "@/core/im/chat-messages-store";
import type { QueryMessagesOptions } from "@/core/im/chat-messages-store/rows";
import type { FileData } from "./file-data";

export interface ChatsLink {
  readonly messages: ChatMessagesStore;
  /** Messages of these content types in the database, of all chats when no gid is given. */
  readMessages(
    contentTypes: readonly string[],
    cgid: string | null,
    options: QueryMessagesOptions,
  ): Promise<ChatMessage[]>;
  /** Sends a file once more whose upload has failed. */
  sendAgain(file: FileData): Promise<unknown>;
}

let link: ChatsLink | undefined;

export function linkChats(started: ChatsLink): Stop {
  link = started;
  return () => {
    link = undefined;
  };
}

export function getChatsLink(): ChatsLink {
  if (!link) throw new Error("The chats have not been started.");
  return link;
}
