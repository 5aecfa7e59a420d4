/**
 * Sends the content of a send box. Messages are shown immediately and reach the chat in their
 * original order.
 */
import { FileData } from "@/core/files/file-data";
import type { Chat } from "@/core/im/chat";
import { type ChatMessage, CONTENT_TYPES } from "@/core/im/chat-message";
import type { CodeContent } from "@/core/im/chat-message/contents";
import { sendImageMessage } from "@/core/im/im-server/file-messages";
import {
  createBotCommandMessage,
  createCodeMessage,
  createEmojiChatMessage,
  createTextOrUrlMessage,
  type Target,
} from "@/core/im/im-server/message-builders";
import { type SendResult, sendChatMessage } from "@/core/im/im-server/send-message";
import { type DepartingWords, unsentWords } from "@/core/im/unsent-words";
import { getAllUserConfig } from "@/core/profile";
import { base64ToFile } from "@/utils/file-helper";
import { restoreMessageContainAt } from "@/utils/string-helper";
import { cutDraft, type Draft, type DraftImage, findOnlyEmoji } from "./draft";

const { drafts } = unsentWords;

/** Resolves when earlier content has been sent. Undefined if there is none. */
type Before = Promise<unknown> | undefined;

/** Data for sending one part of a draft: its saved content and the part that must be sent first. */
interface Departure {
  readonly words: DepartingWords;
  readonly before: Before;
}

async function sendImage(
  { src, name }: DraftImage,
  chat: Target,
  { words, before }: Departure,
): Promise<unknown> {
  const file = FileData.create(await base64ToFile(src, name));
  words.source = file.originFile;
  const sent = await sendImageMessage(file, chat, undefined, before);
  // Keep the content only after a failed upload, which can be repeated. Other errors were already
  // shown.
  if (!file.networking.isUploadFail) drafts.arrive(words);
  return sent;
}

function createMessage(text: string, chat: Target, isBot: boolean): ChatMessage {
  const settings = getAllUserConfig();
  if (isBot && settings?.botMode === "command") {
    return createBotCommandMessage(String(restoreMessageContainAt(text)), chat);
  }
  const emoji = settings?.sendHDEmoticon ? findOnlyEmoji(text) : undefined;
  return emoji ? createEmojiChatMessage(emoji, chat) : createTextOrUrlMessage(text, chat);
}

async function sendText(
  text: string,
  chat: Target,
  isBot: boolean,
  { words, before }: Departure,
): Promise<unknown> {
  const message = createMessage(text, chat, isBot);
  words.source = message;
  return sendChatMessage(message, chat, message.contentType === CONTENT_TYPES.emotion, before);
}

/** By chat: what the next draft has to wait for. */
const waits = new Map<string, Promise<unknown>>();

/** Sends code after the drafts that still wait for a picture. */
export const sendCodeInOrder = (code: CodeContent, chat: Target): SendResult =>
  sendChatMessage(createCodeMessage(code, chat), chat, false, waits.get(chat.gid));

/**
 * Sends the parts in order. A text after a picture waits for the upload, and so does the next
 * draft. Content that the chat rejects is put back into the send box. Returns the error in this
 * case.
 */
export async function sendDraft(
  draft: Draft,
  { gid, isBot }: Pick<Chat, "gid" | "isBot">,
): Promise<unknown> {
  const { parts } = draft;
  // Only keep the gid, because the chat's record may be replaced before the last message is sent.
  const chat = { gid };
  let before: Before = waits.get(gid);
  const departing = parts.map((part) => drafts.depart(gid, cutDraft(draft, [part]).content ?? []));
  const sending = parts.map((part, place) => {
    const departure = { words: departing[place] as DepartingWords, before };
    if (part.type === "text") return sendText(part.text, chat, isBot, departure);
    const sent = sendImage(part, chat, departure);
    if (part !== parts.at(-1)) before = Promise.allSettled([before, sent]);
    return sent;
  });
  if (before) {
    const wait = before;
    waits.set(gid, wait);
    void wait.then(() => waits.get(gid) === wait && waits.delete(gid));
  }
  const results = await Promise.allSettled(sending);
  const refusal = results.find((result) => result.status === "rejected");
  if (!refusal) return undefined;
  const isRefused = (_: unknown, place: number): boolean => results[place]?.status === "rejected";
  drafts.giveBack(
    departing.filter(isRefused),
    cutDraft(draft, parts.filter(isRefused)).content ?? [],
  );
  return refusal.reason;
}
