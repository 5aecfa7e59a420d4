/** Creates messages without sending them. */
import { encodeEmojiMessage } from "@/components/emoji";
import config from "@/config";
import type { Chat } from "@/core/im/chat";
import { ChatMessage, CONTENT_TYPES, OBJECT_TYPES, TYPES } from "@/core/im/chat-message";
import type { CodeContent } from "@/core/im/chat-message/contents";
import { normalizeMentionsInMessage } from "@/core/im/chat-message-helper";
import { getAllUserConfig, getCurrentUserID } from "@/core/profile";
import { isWebUrl, linkify } from "@/utils/html-helper";
import { changeSource } from "@/utils/message-markdown";

/** The chat for which the message is created. */
export type Target = Pick<Chat, "gid">;

type Content = Partial<Pick<ChatMessage, "type" | "contentType" | "content">>;

const build = ({ gid }: Target, content: Content): ChatMessage =>
  new ChatMessage({ user: getCurrentUserID(), cgid: gid, ...content });

/** Converts the mentions in a Markdown text to links, except for code. */
export const normalizeMarkdownMentions = (text: string): string =>
  changeSource(text, normalizeMentionsInMessage);

const prefersMarkdown = (): boolean =>
  config.ui["chat.sendMarkdown"] && Boolean(getAllUserConfig()?.sendMarkdown);

/** @param markdown null uses the user's setting */
export function createTextChatMessage(
  text: string,
  chat: Target,
  markdown: boolean | null = null,
): ChatMessage {
  const isMarkdown = markdown ?? prefersMarkdown();
  return build(chat, {
    contentType: isMarkdown ? CONTENT_TYPES.text : CONTENT_TYPES.plain,
    content: isMarkdown ? normalizeMarkdownMentions(text) : normalizeMentionsInMessage(text),
  });
}

const buildObject = (chat: Target, fields: Readonly<Record<string, unknown>>): ChatMessage =>
  build(chat, { contentType: CONTENT_TYPES.object, content: JSON.stringify(fields) });

export const createUrlChatMessage = (url: string, chat: Target): ChatMessage =>
  buildObject(chat, { type: OBJECT_TYPES.url, url });

/** A text that only consists of a web address becomes a card. */
export function createTextOrUrlMessage(
  text: string,
  chat: Target,
  markdown: boolean | null = null,
): ChatMessage {
  const address = text.trim();
  // In "https://a.b/c看下", Chinese words follow the address.
  return isWebUrl(address) && linkify(address).endsWith(`>${address}</a>`)
    ? createUrlChatMessage(address, chat)
    : createTextChatMessage(text, chat, markdown);
}

export function createCodeMessage(code: string | CodeContent, chat: Target): ChatMessage {
  const fields = typeof code === "string" ? { code } : code;
  const content = JSON.stringify({ ...fields, code: encodeEmojiMessage(fields.code) });
  return build(chat, { contentType: CONTENT_TYPES.code, content });
}

export function createEmojiChatMessage(shortname: string, chat: Target): ChatMessage {
  const content = JSON.stringify({ type: "emoji", content: shortname });
  return build(chat, { contentType: CONTENT_TYPES.emotion, content });
}

export const createBotCommandMessage = (text: string, chat: Target): ChatMessage =>
  build(chat, { type: TYPES.botcommand, contentType: CONTENT_TYPES.text, content: text });

export const createBroadcastChatMessage = (text: string, chat: Target): ChatMessage =>
  build(chat, { type: TYPES.broadcast, contentType: CONTENT_TYPES.plain, content: text });

export const createShareConferenceMessage = (conferenceNumber: string, chat: Target): ChatMessage =>
  buildObject(chat, { type: OBJECT_TYPES.conferenceInvite, conferenceNumber, topic: "" });
