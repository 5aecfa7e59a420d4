/** Sends what exists already to other chats: texts as new messages, messages as copies of their source. */
import { displayHide } from "@/components/display";
import { showMessager } from "@/components/messager";
import { executeCommand } from "@/core/commander";
import type { Chat } from "@/core/im/chat";
import { ChatMessage } from "@/core/im/chat-message";
import { chatsStore } from "@/core/im/chats-store";
import { getOpener } from "@/core/im/openers";
import { lang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import { createTextChatMessage } from "./message-builders";
import { sendChatMessage } from "./send-message";

declare module "@/core/commander" {
  interface CommandMap {
    showChatSendDialog: [options: { readonly message: ChatMessage | string }];
  }
}

const PROGRESS_ID = "messager-chat-share-message";

/** Other contents are passed over. */
export type ShareableContent = string | ChatMessage;

export interface ShareResult {
  /** What at least one chat has taken. */
  readonly shared: readonly ShareableContent[];
  /** The chats that have taken something. */
  readonly chats: readonly Chat[];
}

type ChatOrGid = Chat | string;

const asList = <Item>(items: Item | readonly Item[] | null | undefined): Item[] =>
  items ? ([items].flat() as Item[]) : [];

const findChats = (chats: ChatOrGid | readonly ChatOrGid[]): Chat[] =>
  asList(chats).flatMap((chat) =>
    typeof chat === "string" ? (chatsStore.getChat(chat) ?? []) : chat,
  );

const isEditable = ({ fileContent }: ChatMessage): boolean => Boolean(fileContent?.editable);

function copyFor({ gid }: Chat, source: ChatMessage): ChatMessage {
  const { type, content, contentType, senderId, date } = source;
  const data = { forwardFrom: { gid: source.gid, user: senderId, date } };
  return new ChatMessage({ user: getCurrentUserID(), cgid: gid, type, content, contentType, data });
}

/** Sends to one chat after the other; answers those that have taken it. */
async function sendToEach(
  chats: readonly Chat[],
  build: (chat: Chat) => ChatMessage | readonly ChatMessage[],
  onEachChat?: () => unknown,
): Promise<Chat[]> {
  const takers: Chat[] = [];
  for (const chat of chats) {
    if (await sendChatMessage(build(chat), chat)) takers.push(chat);
    onEachChat?.();
  }
  return takers;
}

/** Documents that several people edit stay where they are. */
function keepForwardable(messages: readonly ChatMessage[]): ChatMessage[] {
  const kept = messages.filter((message) => !isEditable(message));
  if (kept.length < messages.length) {
    showMessager(lang.string("file.collabora.forwardWarning"), { type: "warning" });
  }
  return kept;
}

async function forward(
  messages: readonly ChatMessage[],
  chats: readonly Chat[],
  onEachChat?: () => unknown,
): Promise<Chat[]> {
  const kept = keepForwardable(messages);
  if (kept.length === 0) return [];
  return sendToEach(chats, (chat) => kept.map((message) => copyFor(chat, message)), onEachChat);
}

/** Answers the messages that at least one chat has taken. */
export async function forwardMessage(
  messages: ChatMessage | readonly ChatMessage[],
  chats: ChatOrGid | readonly ChatOrGid[],
  onEachChat?: () => unknown,
): Promise<ChatMessage[]> {
  const list = asList(messages);
  const takers = await forward(list, findChats(chats), onEachChat);
  return takers.length > 0 ? list.filter((message) => !isEditable(message)) : [];
}

/** Shows how far it is; the answer is called after each chat. */
function showProgress(langKey: string, total: number): () => void {
  const progress = getOpener("createShareProgress")?.(langKey, total);
  if (!progress) return () => {};
  showMessager(progress.view, {
    id: PROGRESS_ID,
    closeButton: false,
    modal: true,
    backdrop: false,
  });
  let current = 1;
  return () => {
    current = Math.min(current + 1, total);
    progress.setCurrent(current);
  };
}

/**
 * Sends contents to chats and says which of both worked out. Rejects at the first chat where the user
 * may not speak; what was sent before stays sent.
 */
export async function shareToChats(
  contents: ShareableContent | readonly ShareableContent[],
  chats: ChatOrGid | readonly ChatOrGid[],
  langKey: string,
): Promise<ShareResult> {
  const list = asList(contents).filter(Boolean);
  const targets = findChats(chats);
  const advance = showProgress(langKey, list.length * targets.length);
  const shared: ShareableContent[] = [];
  const takers = new Set<Chat>();
  try {
    for (const content of list) {
      const taken =
        typeof content === "string"
          ? await sendToEach(
              targets,
              (chat) => createTextChatMessage(content, chat, false),
              advance,
            )
          : await forward([content], targets, advance);
      if (taken.length > 0) shared.push(content);
      for (const chat of taken) takers.add(chat);
    }
  } finally {
    displayHide(PROGRESS_ID);
  }
  return { shared, chats: [...takers] };
}

/** Answers the contents that at least one chat has taken. */
export const shareContentToChats = async (
  contents: ShareableContent | readonly ShareableContent[],
  chats: ChatOrGid | readonly ChatOrGid[],
  langKey = "chat.share.sending",
): Promise<readonly ShareableContent[]> => (await shareToChats(contents, chats, langKey)).shared;

/** Lets the user choose the chats that get a message. */
export const sendMessageToChat = (message: ChatMessage | string): void => {
  void executeCommand("showChatSendDialog", { message });
};
