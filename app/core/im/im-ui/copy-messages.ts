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
import { sanitizeHTML } from "@/utils/sanitize-html";
import { copyRich } from "./menu-helper";

/** Some other programs only know line breaks as elements. */
function writeText(message: ChatMessage): string {
  const html = renderChatMessageContent(message);
  return message.isShownAsWritten ? html.replaceAll("\n", "<br>") : html;
}

const writeCode = ({ codeContent }: ChatMessage): string =>
  `<pre><code>${escapeAttribute(decodeEmojiMessage(codeContent?.code ?? ""))}</code></pre>`;

const writeSummary = (message: ChatMessage): string =>
  escapeHTML(getChatMessageSummaryText(message));

const writeEmotion = ({ emotionContent }: ChatMessage): string =>
  convertEmojiToString({ shortname: emotionContent?.content ?? "" });

/** Writes the embedded picture, or its address on the server. */
function writePicture(message: ChatMessage): string {
  if (message.isEmotionContent) return writeEmotion(message);
  const { content, name = "" } = message.imageContent ?? {};
  const address = content?.startsWith("data:image/")
    ? content
    : filesStore.getMessageFile(message)?.getRemoteUrl({ preview: false });
  const text = escapeAttribute(name || getChatMessageSummaryText(message));
  return address ? `<img src="${escapeAttribute(address)}" alt="${text}" />` : text;
}

function writeCard(message: ChatMessage): string {
  const { url } = message.objectContent ?? {};
  if (!url) return writeSummary(message);
  const address = escapeAttribute(url);
  return `<a href="${address}">${address}</a>`;
}

const WRITERS: ByContentType<(message: ChatMessage) => string> = {
  text: writeText,
  plain: writeText,
  code: writeCode,
  emotion: writeEmotion,
  image: writePicture,
  file: writeSummary,
  object: writeCard,
};

/** Returns the text of elements as other programs draw it, without the client's styles. */
function readText(lines: readonly HTMLElement[]): string {
  const page = document.createElement("div");
  page.attachShadow({ mode: "closed" }).append(...lines);
  document.body.append(page);
  // biome-ignore lint/performance/useDomNodeTextContent: only the drawn text has its lines
  const text = lines.map((line) => line.innerText).join("\n");
  page.remove();
  return text;
}

/** Copies messages, each on a line of its own. */
export function copyMessages(messages: readonly ChatMessage[]): void {
  // This document doesn't load pictures.
  const { body } = document.implementation.createHTMLDocument();
  const lines = messages.map((message) => {
    const shown = isNotificationMessage(message)
      ? new ChatMessage({ ...readNotificationText(message) })
      : message;
    const write = findByContentType(WRITERS, shown.contentType) ?? writeText;
    const line = body.ownerDocument.createElement("div");
    line.innerHTML = sanitizeHTML(write(shown));
    // Other programs would drop the spaces and tabs of a text that is shown as written.
    if (shown.isShownAsWritten) line.style.whiteSpace = "pre-wrap";
    body.append(line);
    return line;
  });
  const replacePictures = (pictures: string): void => {
    for (const picture of body.querySelectorAll<HTMLImageElement>(pictures)) {
      picture.replaceWith(picture.alt);
    }
  };
  // Other programs can't load the pictures of emoji, and would show the button for copying code.
  replacePictures(`img.${EMOJI_PICTURE_CLASS}`);
  for (const button of body.querySelectorAll(".btn-copy-code")) button.remove();
  const html = body.innerHTML;
  replacePictures("img");
  copyRich(readText(lines), html);
}
