/** Sends messages. They are shown immediately and marked if sending fails. */

import { showToast } from "@/components/messager";
import { events } from "@/core/events";
import { Chat } from "@/core/im/chat";
import { BULLETIN_TYPES, ChatMessage, CONTENT_TYPES, TYPES } from "@/core/im/chat-message";
import type { CodeContent } from "@/core/im/chat-message/contents";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { unsentWords } from "@/core/im/unsent-words";
import { lang } from "@/core/lang";
import { getCurrentUser, isUserOnline } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import { isRefusal } from "@/core/server/request-failures";
import type { MethodParams } from "@/core/server/server-methods";
import type { SocketMessage } from "@/core/server/socket-message";
import { calculateTimestamp } from "@/utils/date-helper";
import { blobToDataURI } from "@/utils/file-helper";
import { getImageSize } from "@/utils/image";
import { isRecord } from "@/utils/is-record";
import { EVENT_SEND_MESSAGE } from "./events";
import { answerLocalCommand } from "./local-commands";
import {
  createBotCommandMessage,
  createBroadcastChatMessage,
  createCodeMessage,
  createEmojiChatMessage,
  createTextOrUrlMessage,
  type Target,
} from "./message-builders";

/** The server's reply, or undefined if the messages weren't sent. */
export type SendResult = Promise<SocketMessage | undefined>;

function findChat(messages: readonly ChatMessage[], chat: Target | null | undefined): Chat {
  const gid = chat?.gid ?? messages[0]?.cgid;
  const found = chat instanceof Chat ? chat : gid && chatsStore.getChat(gid);
  if (!found) throw new Error("Chat is not set before send messages.");
  return found;
}

const getBlockedText = (): string =>
  lang.string("chat.blockedCommitterTip", lang.string("chat.committers.blockedTip"));

/** Applies the options that the user has set for the next message: an announcement or a reply. */
function applyPending(messages: readonly ChatMessage[], { gid }: Chat, user: User): void {
  const { config } = user;
  const bulletin = config.getChatBulletinSetting(gid);
  const replyTo = config.getChatReplyTo(gid);
  if (bulletin) config.setChatBulletinSetting(gid, null);
  let isReplied = false;
  for (const message of messages) {
    if (bulletin && message.isTextContent) {
      const { type = BULLETIN_TYPES.bulletin, duration, unit } = bulletin;
      // Other clients also use the server's time.
      const expiration = calculateTimestamp(duration, unit, true, user.serverNowTime) || 0;
      message.type = TYPES.bulletin;
      message.setDataValue({ type, expiration });
    } else if (replyTo) {
      message.replyTo = replyTo;
      isReplied = true;
    }
  }
  if (isReplied) config.setChatReplyTo(gid, null);
}

const show = (messages: readonly ChatMessage[]): void => {
  chatMessagesStore.store(messages, { putToDatabase: false, publishNow: true });
};

/** Excludes messages that have reached the server in the meantime or were deleted. */
const findUnsent = (messages: readonly ChatMessage[], { gid }: Chat): ChatMessage[] => {
  const unsent = chatsStore.peekCacheItem(gid)?.localMessages ?? {};
  return messages.filter((message) => unsent[message.gid] === message.id);
};

function fail(messages: readonly ChatMessage[], chat: Chat): void {
  const failed = findUnsent(messages, chat);
  for (const message of failed) message.markSendFailed();
  if (failed.length > 0) show(failed);
}

async function request(messages: readonly ChatMessage[], chat: Chat): SendResult {
  const gids = new Set(messages.map(({ gid }) => gid));
  // Without a request id, the reply could also be a message from another member.
  const isAnswer = ({ data }: SocketMessage): boolean =>
    [data, ...Object.values(Object(data))].some(
      (one) => isRecord(one) && gids.has(String(one.gid)),
    );
  const params: MethodParams<"messageSend"> = [messages.map((message) => message.plainServer())];
  const { syncPoint } = chatMessagesStore.catchUp;
  const { identify } = chatMessagesStore;
  const hold = syncPoint.hold();
  // Save before sending. Otherwise the text could also be restored as a draft after a crash.
  await unsentWords.saveNow();
  if (identify !== chatMessagesStore.identify) return undefined;
  try {
    const reply = await socket.sendAndListen({ method: "messageSend", params }, true, isAnswer);
    syncPoint.release(hold);
    return reply;
  } catch (error) {
    console.warn(`The server has not replied to ${messages.length} messages.`, error);
    fail(messages, chat);
    if (isRefusal(error)) syncPoint.release(hold);
    // Perhaps only the reply was lost. In this case, the messages are among the missed ones.
    else if (socket.isConnected) chatMessagesStore.catchUp.recover().catch(console.error);
    return undefined;
  }
}

/**
 * The options for the next message are meant for what the user writes, not for forwarded content or
 * status messages that are sent in the meantime.
 */
const usesPending = ({ wasSent, isCopy, isBroadcast }: ChatMessage): boolean =>
  !wasSent && !isCopy && !isBroadcast;

/**
 * Sends messages to their chat. They are shown immediately and marked if sending fails. Rejects if
 * the user can't send messages in the chat.
 *
 * @param skipChecks for status messages, which are allowed in all chats and don't emit an event
 * @param before resolves when earlier messages are sent, and never rejects. The messages wait for
 * it.
 */
export async function sendChatMessage(
  messages: ChatMessage | readonly ChatMessage[],
  chat?: Target | null,
  skipChecks = false,
  before?: Promise<unknown>,
): SendResult {
  const batch = [messages].flat() as ChatMessage[];
  const target = findChat(batch, chat);
  const user = getCurrentUser();
  if (!user) throw new Error("Cannot send messages without a login.");
  if (!skipChecks && target.isReadonly(user)) throw new Error(getBlockedText());
  const repeated = batch.filter(({ wasSent }) => wasSent);
  const fresh = batch.filter(usesPending);
  if (fresh.length > 0) applyPending(fresh, target, user);
  const isOnline = isUserOnline() ?? false;
  for (const message of batch) {
    message.beginSending();
    if (before) message.holdSending();
    if (!isOnline) message.markSendFailed();
    else if (!message.isCopy) answerLocalCommand(message);
    message.wasSent = true;
  }
  show(batch);
  if (!skipChecks) events.emit(EVENT_SEND_MESSAGE, batch, target);
  if (!isOnline) return undefined;
  if (repeated.length === 0 && !before) return request(batch, target);
  // The missed messages may contain these.
  await (before ?? chatMessagesStore.catchUp.whenDone());
  const unsent = findUnsent(batch, target);
  if (unsent.length === 0) return undefined;
  for (const message of unsent) message.beginSending();
  show(unsent);
  return request(unsent, target);
}

export const sendTextMessage = async (
  text: string,
  chat: Target,
  markdown: boolean | null = null,
): SendResult => sendChatMessage(createTextOrUrlMessage(text, chat, markdown), chat);

export const sendCodeMessage = async (code: string | CodeContent, chat: Target): SendResult =>
  sendChatMessage(createCodeMessage(code, chat), chat);

export const sendEmojiMessage = async (shortname: string, chat: Target): SendResult =>
  sendChatMessage(createEmojiChatMessage(shortname, chat), chat, true);

export const sendBotCommandMessage = async (text: string, chat: Target): SendResult =>
  sendChatMessage(createBotCommandMessage(text, chat), chat);

export const sendBroadcastChatMessage = async (text: string, chat: Target): SendResult =>
  sendChatMessage(createBroadcastChatMessage(text, chat), chat, true);

/** A local picture. */
export interface ImageSource {
  readonly name?: string;
  readonly size?: number;
  readonly originFile?: unknown;
}

async function readAsDataUrl(source: unknown): Promise<string> {
  if (typeof source === "string") return source;
  if (source instanceof Blob) return blobToDataURI(source);
  throw new TypeError("There is no picture to send.");
}

/** Creates a message with an embedded picture. */
export async function createInlineImageMessage(
  { originFile, name = "", size = 0 }: ImageSource,
  { gid }: Target,
): Promise<ChatMessage> {
  const content = await readAsDataUrl(originFile);
  const { width, height } = await getImageSize(content);
  const message = new ChatMessage({
    user: getCurrentUser()?.id,
    cgid: gid,
    contentType: CONTENT_TYPES.image,
  });
  message.attachedFile = originFile;
  const about = { content, time: Date.now(), name, size, send: true, type: "base64" };
  message.imageContent = { ...about, width, height };
  return message;
}

/**
 * Sends a small picture as part of the message. Rejects if the user can't send messages in the
 * chat.
 */
export async function sendInlineImageMessage(
  file: ImageSource,
  chat: Target,
  before?: Promise<unknown>,
): Promise<void> {
  let message: ChatMessage;
  try {
    message = await createInlineImageMessage(file, chat);
  } catch (error) {
    showToast(lang.error("CANNOT_HANDLE_IMAGE"), { type: "danger" });
    console.warn("Cannot get image information", file, error);
    return;
  }
  await sendChatMessage(message, chat, false, before);
}
