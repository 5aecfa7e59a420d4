/**
 * Chat functions for the files modules. The chats depend on the files, so they register these
 * functions at start.
 */
import type { Stop } from "@/core/events";
import type { ChatMessage } from "@/core/im/chat-message";
import type { ChatMessagesStore } from "@/core/im/chat-messages-store";
import type { QueryMessagesOptions } from "@/core/im/chat-messages-store/rows";
import type { FileData } from "./file-data";

export interface ChatsLink {
  readonly messages: ChatMessagesStore;
  /** Reads messages with the given content types from the database. Without a gid, of all chats. */
  readMessages(
    contentTypes: readonly string[],
    cgid: string | null,
    options: QueryMessagesOptions,
  ): Promise<ChatMessage[]>;
  /** Sends a file again after its upload has failed. */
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
