/** The search for messages in the main window. It finds what this device has stored. */

import {
  chatMessagesStore,
  queryMessagesCountFromDatabase,
  queryMessagesFromDatabase,
} from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { membersStore } from "@/core/members/members-store";
import {
  type ChatSearchResult,
  MessageSearchConditions as Conditions,
  type MessageSearchOptions,
  type SearchedChats,
  type SearchSources,
  searchMessages,
} from "./query";

export type { ChatSearchResult, MessageSearchOptions } from "./query";

const sources: SearchSources = {
  chats: chatsStore,
  members: membersStore,
  queryMessages: queryMessagesFromDatabase,
  countMessages: queryMessagesCountFromDatabase,
};

export class MessageSearchConditions extends Conditions {
  constructor(keys: string | readonly string[], ignoreCase = true) {
    super(keys, ignoreCase, sources);
  }
}

/** Answers in the order of the chats; null for a chat that an abort has kept from being searched. */
export async function searchChatsMessagesInDatabase(
  keys: string | readonly string[],
  chats?: SearchedChats,
  options: MessageSearchOptions = {},
): Promise<readonly (ChatSearchResult | null)[]> {
  // The newest messages may still wait to be written.
  await chatMessagesStore.unsaved.flush();
  return (await searchMessages(sources, keys, chats, options)) ?? [];
}
