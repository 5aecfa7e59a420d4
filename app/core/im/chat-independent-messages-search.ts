/** The search for messages in the history window, which works on the records of the main window. */
import type { MembersStore } from "@/core/members/members-store";
import {
  type ChatSearchResult,
  MessageSearchConditions as Conditions,
  type MessageSearchOptions,
  type SearchedChats,
  type SearchSources,
  searchMessages,
} from "./chat-messages-search/query";
import type {
  queryMessagesCountFromDatabase,
  queryMessagesFromDatabase,
} from "./chat-messages-store";
import type { ChatsStore } from "./chats-store";

interface MainWindow {
  readonly chathistoryAPI: {
    readonly chatsStore: ChatsStore;
    readonly membersStore: MembersStore;
    readonly queryMessagesFromDatabase: typeof queryMessagesFromDatabase;
    readonly queryMessagesCountFromDatabase: typeof queryMessagesCountFromDatabase;
  };
}

const { chathistoryAPI } = globalThis as unknown as MainWindow;

const sources: SearchSources = {
  chats: chathistoryAPI.chatsStore,
  members: chathistoryAPI.membersStore,
  queryMessages: chathistoryAPI.queryMessagesFromDatabase,
  countMessages: chathistoryAPI.queryMessagesCountFromDatabase,
  isHistoryWindow: true,
};

export class MessageSearchConditions extends Conditions {
  constructor(keys: string | readonly string[], ignoreCase = true) {
    super(keys, ignoreCase, sources);
  }
}

/** Null when `beforeSearch` has taken the search over. */
export const searchChatsMessagesInDatabase = (
  keys: string | readonly string[],
  chats?: SearchedChats,
  options: MessageSearchOptions = {},
): Promise<readonly (ChatSearchResult | null)[] | null> =>
  searchMessages(sources, keys, chats, options);
