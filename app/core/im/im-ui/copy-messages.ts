/** Copies messages to the clipboard, as text and as HTML. */
import { convertEmojiToString, decodeEmojiMessage, EMOJI_PICTURE_CLASS } from "@/components/emoji";
import { filesStore } from "@/core/files/files-store";
import { ChatMessage } from "@/core/im/chat-message";
import {
  type ByContentType,
  findByContentType,
  isNotificationMessage,
} from "@/core/im/chat-message/kinds";
import { readNotificationText } from "@/core/im/chat-message/notification-text";
import { getChatMessageSummaryText, renderChatMessageContent } from "@/core/im/chat-message-helper";
import { escapeAttribute, escapeHTML } from "@/utils/html-helper";
import { parseHTML } from "@/utils/parse-html";
import { sanitizeHTML } from "@/utils/sanitize-html";
import { copyRich } from "./menu-helper";

interface Copied {
  readonly text: string;
  readonly html: string;
}

/** Separates rows by line breaks and cells by tabs, so that other programs recognise the table. */
function layOutTables(body: HTMLElement): void {
  for (const part of body.querySelectorAll("table, thead, tbody, tr")) {
    part.replaceChildren(...part.children);
  }
  for (const cell of body.querySelectorAll("tr > * + *")) cell.prepend("\t");
  for (const row of body.querySelectorAll("tr")) row.append("\n");
}

/** Returns the text of HTML, including emoji pictures and the indentation of code. */
function readText(html: string): string {
  const { body } = parseHTML(html);
  layOutTables(body);
  for (const image of body.querySelectorAll("img")) image.replaceWith(image.alt);
  for (const lineBreak of body.querySelectorAll("br")) lineBreak.replaceWith("\n");
  return (body.textContent ?? "").trimEnd().replace(/^\s*\n/, "");
}

const EMOJI_PICTURE = new RegExp(`<img class="${EMOJI_PICTURE_CLASS}" alt="([^"]*)"[^>]*>`, "g");

/** Replaces emoji pictures by characters, because other programs can't load them. */
function readHTML(shown: string): Copied {
  const html = shown.replace(EMOJI_PICTURE, "$1");
  return { text: readText(html), html };
}

const readPlain = (text: string): Copied => ({ text, html: escapeHTML(text) });

/** Other programs would drop the spaces, tabs and lines of a text that is shown as written. */
const keepSpaces = (html: string): string =>
  `<span style="white-space: pre-wrap">${html.replaceAll("\n", "<br />")}</span>`;

/** Copies HTML as text and as HTML. */
export function copyContent(shown: string, isShownAsWritten: boolean): void {
  const { text, html } = readHTML(isShownAsWritten ? keepSpaces(shown) : shown);
  copyRich(text, html);
}

function readShownText(message: ChatMessage): Copied {
  const html = sanitizeHTML(renderChatMessageContent(message));
  return readHTML(message.isShownAsWritten ? keepSpaces(html) : html);
}

function readCode({ codeContent }: ChatMessage): Copied {
  const text = decodeEmojiMessage(codeContent?.code ?? "");
  return { text, html: `<pre><code>${escapeAttribute(text)}</code></pre>` };
}

const readEmotion = ({ emotionContent }: ChatMessage): Copied =>
  readPlain(convertEmojiToString({ shortname: emotionContent?.content ?? "" }));

/** The HTML contains the embedded picture, or its address on the server. */
function readPicture(message: ChatMessage): Copied {
  if (message.isEmotionContent) return readEmotion(message);
  const { content, name = "" } = message.imageContent ?? {};
  const address = content?.startsWith("data:image/")
    ? content
    : filesStore.getMessageFile(message)?.getRemoteUrl({ preview: false });
  const text = name || getChatMessageSummaryText(message);
  if (!address) return readPlain(text);
  return { text, html: `<img src="${escapeAttribute(address)}" alt="${escapeAttribute(text)}" />` };
}

function readCard(message: ChatMessage): Copied {
  const { url } = message.objectContent ?? {};
  if (!url) return readPlain(getChatMessageSummaryText(message));
  const address = escapeAttribute(url);
  return { text: url, html: sanitizeHTML(`<a href="${address}">${address}</a>`) };
}

const READERS: ByContentType<(message: ChatMessage) => Copied> = {
  text: readShownText,
  plain: readShownText,
  code: readCode,
  emotion: readEmotion,
  image: readPicture,
  file: (message) => readPlain(getChatMessageSummaryText(message)),
  object: readCard,
};

/** Copies several messages, one per line. */
export function copyMessages(messages: readonly ChatMessage[]): void {
  const copied = messages.map((message) =>
    isNotificationMessage(message)
      ? readShownText(new ChatMessage({ ...readNotificationText(message) }))
      : (findByContentType(READERS, message.contentType) ?? readShownText)(message),
  );
  const html = copied.map((message) => `<div>${message.html}</div>`).join("\n");
  copyRich(copied.map(({ text }) => text).join("\n"), `<div>${html}</div>`);
}
