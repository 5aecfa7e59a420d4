/**
 * Sends existing content to other chats: texts as new messages, messages as copies with their
 * source.
 */
import { displayHide } from "@/components/display";
import { showMessager, showToast } from "@/components/messager";
import { executeCommand } from "@/core/commander";
import { dialogs } from "@/core/dialogs";
import type { Chat } from "@/core/im/chat";
import { ChatMessage } from "@/core/im/chat-message";
import { isNotificationMessage } from "@/core/im/chat-message/kinds";
import { readNotificationText } from "@/core/im/chat-message/notification-text";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { lang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import { perform } from "@/core/server/perform";
import { createTextChatMessage } from "./message-builders";
import { sendChatMessage } from "./send-message";

declare module "@/core/commander" {
  interface CommandMap {
    showChatSendDialog: [options: { readonly message: ChatMessage | string }];
  }
}

const PROGRESS_ID = "messager-chat-share-message";
/** Maximum number of messages per request. */
const LARGEST_REQUEST = 50;

export type ShareableContent = string | ChatMessage;

export interface ShareResult {
  /** Content that was sent to at least one chat. */
  readonly shared: readonly ShareableContent[];
  /** Chats to which content was sent. */
  readonly chats: readonly Chat[];
  /** Chats with messages that couldn't be sent. */
  readonly failed: readonly Chat[];
}

type ChatOrGid = Chat | string;

const asList = <Item>(items: Item | readonly Item[] | null | undefined): Item[] =>
  items ? ([items].flat() as Item[]) : [];

const findChats = (chats: ChatOrGid | readonly ChatOrGid[]): Chat[] =>
  asList(chats).flatMap((chat) =>
    typeof chat === "string" ? (chatsStore.getChat(chat) ?? []) : chat,
  );

const isEditable = (content: ShareableContent): boolean =>
  typeof content !== "string" && Boolean(content.fileContent?.editable);

/**
 * Checks the latest record, because the message may have been recalled while the user was choosing
 * the chats.
 */
const isRecalled = (content: ShareableContent): boolean =>
  typeof content !== "string" && Boolean(chatMessagesStore.peekCacheItem(content.id)?.retracted);

function createForwarded(chat: Chat, source: ChatMessage): ChatMessage {
  const target = { user: getCurrentUserID(), cgid: chat.gid };
  // The server doesn't accept notifications from people.
  if (isNotificationMessage(source)) {
    return new ChatMessage({ ...target, ...readNotificationText(source) });
  }
  const { type, content, contentType, senderId, date } = source;
  const data = { forwardFrom: { gid: source.gid, user: senderId, date } };
  return new ChatMessage({ ...target, type, content, contentType, data });
}

function copyFor(chat: Chat, source: ShareableContent): ChatMessage {
  const isText = typeof source === "string";
  const copy = isText ? createTextChatMessage(source, chat, false) : createForwarded(chat, source);
  copy.isCopy = true;
  return copy;
}

/** Removes messages that can't be forwarded, and shows a warning. */
function keepForwardable<Content extends ShareableContent>(contents: readonly Content[]) {
  const present = contents.filter((content) => !isRecalled(content));
  const kept = present.filter((content) => !isEditable(content));
  if (kept.length < present.length) {
    showToast(lang.string("file.collabora.forwardWarning"), { type: "warning" });
  } else if (kept.length === 0 && contents.length > 0) {
    showToast(lang.string("chat.message.deleted"), { type: "warning" });
  }
  return kept;
}

/** Sends to one chat after another. Returns the chats for which this has succeeded. */
async function sendToEach(
  chats: readonly Chat[],
  contents: readonly ShareableContent[],
  onEachChat?: () => unknown,
): Promise<Chat[]> {
  const takers: Chat[] = [];
  for (const chat of chats) {
    const copies = contents.map((content) => copyFor(chat, content));
    if (await sendChatMessage(copies, chat)) takers.push(chat);
    onEachChat?.();
  }
  return takers;
}

/** Returns the messages that were sent to at least one chat. */
export async function forwardMessage(
  messages: ChatMessage | readonly ChatMessage[],
  chats: ChatOrGid | readonly ChatOrGid[],
  onEachChat?: () => unknown,
): Promise<ChatMessage[]> {
  const kept = keepForwardable(asList(messages));
  if (kept.length === 0) return [];
  const takers = await sendToEach(findChats(chats), kept, onEachChat);
  return takers.length > 0 ? kept : [];
}

/**
 * Shows the progress. The returned function must be called with the number of messages that were
 * sent.
 */
function showProgress(langKey: string, total: number): (count: number) => void {
  const progress = dialogs.createShareProgress(langKey, total);
  showMessager(progress.view, {
    id: PROGRESS_ID,
    closeButton: false,
    modal: true,
    backdrop: false,
  });
  let current = 1;
  return (count) => {
    current = Math.min(current + count, total);
    progress.setCurrent(current);
  };
}

/**
 * Sends content to several chats and returns the results. Rejects at the first chat in which the
 * user can't send messages. Messages that were already sent remain.
 */
export async function shareToChats(
  contents: ShareableContent | readonly ShareableContent[],
  chats: ChatOrGid | readonly ChatOrGid[],
  langKey: string,
): Promise<ShareResult> {
  const kept = keepForwardable(asList(contents).filter(Boolean));
  const targets = findChats(chats);
  const advance = showProgress(langKey, kept.length * targets.length);
  const shared: ShareableContent[] = [];
  const takers = new Set<Chat>();
  const failed = new Set<Chat>();
  try {
    for (let start = 0; start < kept.length; start += LARGEST_REQUEST) {
      const part = kept.slice(start, start + LARGEST_REQUEST);
      const taken = await sendToEach(targets, part, () => advance(part.length));
      if (taken.length > 0) shared.push(...part);
      for (const chat of targets) (taken.includes(chat) ? takers : failed).add(chat);
    }
  } finally {
    displayHide(PROGRESS_ID);
  }
  return { shared, chats: [...takers], failed: [...failed] };
}

/** Returns the content that was sent to at least one chat. */
export const shareContentToChats = async (
  contents: ShareableContent | readonly ShareableContent[],
  chats: ChatOrGid | readonly ChatOrGid[],
  langKey = "chat.share.sending",
): Promise<readonly ShareableContent[]> => (await shareToChats(contents, chats, langKey)).shared;

/** Lets the user choose the chats to which a message is sent. */
export const sendMessageToChat = (message: ChatMessage | string): void => {
  void perform(() => executeCommand("showChatSendDialog", { message }));
};
