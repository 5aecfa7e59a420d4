/** Sends what stood in a send box. It shows at once, and reaches the chat in the order in which it stood. */
import type { Chat } from "@/core/im/chat";
import { type ChatMessage, CONTENT_TYPES } from "@/core/im/chat-message";
import { sendImageMessage } from "@/core/im/im-server/file-messages";
import {
  createBotCommandMessage,
  createEmojiChatMessage,
  createTextOrUrlMessage,
  type Target,
} from "@/core/im/im-server/message-builders";
import { sendChatMessage } from "@/core/im/im-server/send-message";
import { getAllUserConfig } from "@/core/profile";
import { base64ToFile } from "@/utils/file-helper";
import { restoreMessageContainAt } from "@/utils/string-helper";
import { type Draft, type DraftImage, type DraftPart, findOnlyEmoji } from "./draft";

/** Ends once what was sent before is there; nothing when nothing is on its way. */
type Before = Promise<unknown> | undefined;

async function sendImage(
  { src, name }: DraftImage,
  chat: Target,
  before: Before,
): Promise<unknown> {
  return sendImageMessage(await base64ToFile(src, name), chat, undefined, before);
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
  before: Before,
): Promise<unknown> {
  const message = createMessage(text, chat, isBot);
  return sendChatMessage(message, chat, message.contentType === CONTENT_TYPES.emotion, before);
}

export interface RefusedParts {
  readonly parts: readonly DraftPart[];
  readonly error: unknown;
}

/** For each chat, what its next draft has to wait for. */
const waits = new Map<string, Promise<unknown>>();

/** Answers what the chat did not take. A text behind a picture waits for it, and so does the next draft. */
export async function sendDraft(
  { parts }: Draft,
  { gid, isBot }: Pick<Chat, "gid" | "isBot">,
): Promise<RefusedParts | undefined> {
  // The chat's record may be another one by the time the last message goes out.
  const chat = { gid };
  let before: Before = waits.get(gid);
  const sending = parts.map((part) => {
    if (part.type === "text") return sendText(part.text, chat, isBot, before);
    const sent = sendImage(part, chat, before);
    if (part !== parts.at(-1)) before = Promise.allSettled([before, sent]);
    return sent;
  });
  if (before) {
    const wait = before;
    waits.set(gid, wait);
    void wait.then(() => waits.get(gid) === wait && waits.delete(gid));
  }
  const results = await Promise.allSettled(sending);
  const refusals = results.flatMap((result, place) =>
    result.status === "rejected" ? { part: parts[place] as DraftPart, error: result.reason } : [],
  );
  const [first] = refusals;
  return first && { parts: refusals.map(({ part }) => part), error: first.error };
}
