/** Renders and summarises messages, and handles mentions in their text. */
import { EMOJI_PICTURE_CLASS, emojiToImage } from "@/components/emoji";
import config from "@/config";
import type { ChatMessage } from "@/core/im/chat-message";
import {
  type ByContentType,
  findByContentType,
  isNotificationMessage,
} from "@/core/im/chat-message/kinds";
import { renderSafely } from "@/core/im/drawn-messages";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { getCurrentUser } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import { cutText } from "@/utils/cut-text";
import { escapeHTML, linkify } from "@/utils/html-helper";
import { ListenerSet } from "@/utils/listener-set";
import { parseMessage } from "@/utils/message-markdown";
import { hasTooManyTags, parseHTML } from "@/utils/parse-html";
import {
  escapeRegExp,
  limitStringLength,
  REGEXP_AT,
  REGEXP_AT_USER,
  REGEXP_MENTION_LINK,
} from "@/utils/string-helper";

export type RenderFilter = (html: string) => string | null | undefined;
export type MessageFilter = (text: string, message: ChatMessage) => string;

const MENTION_LINK = new RegExp(REGEXP_MENTION_LINK, "g");
const AT = /[@＠]/;
/**
 * Addresses. With a user name, for example "https://a.b/@ann", they aren't mentions. Also matches
 * those without one, so that no text is scanned twice.
 */
const ADDRESS = "https?://[\\w.~:/?#%&=+-]+(?:(?<=/)@[\\w.-]+)?";
/**
 * Matches links and addresses, which aren't changed, or an "@" with all characters that can belong
 * to a name.
 */
const MENTION = new RegExp(
  `${REGEXP_MENTION_LINK}|${ADDRESS}|${REGEXP_AT}(#?[\\p{L}\\p{M}\\p{N}_][\\p{L}\\p{M}\\p{N}_.'’ -]{0,60})`,
  "gu",
);
/** Possible ends of a name: after a word, but not before the dot of an account such as "li.na". */
const NAME_END = /(?<=[\p{L}\p{M}\p{N}_])(?![\p{L}\p{M}\p{N}_]|\.[\p{L}\p{N}_])/gu;
/** Matches the characters that most names consist of, for names without a space after them. */
const SHORT_NAME = new RegExp(`^(?:@#\\d+|${REGEXP_AT_USER})`);
/** A mention that the Markdown renderer has converted to a link. */
const MENTION_ANCHOR = /<a href="@#(\d+)">@?([^<]*)<\/a>/g;

/** Maximum number of highlighted mentions of everybody, which are much slower to draw than text. */
const MOST_MARKS = 100;
/** Mentions of everybody in all languages, because the sender may use another language. */
const EVERYBODY = ["all", "所有人", "everyone", "全員", "mọi người"];

/**
 * Comments and tags, including quoted attributes. If one isn't closed, it extends to the end, so
 * that no text is scanned twice.
 */
const TAG =
  /(<!--.*?(?:-->|$)|<(?=[a-z/!?])(?:=\s*"[^"]*(?:"|$)|=\s*'[^']*(?:'|$)|[^>])*(?:>|$))/is;
const CODE_BEGIN = /^<(?:code|pre)\b/i;
const CODE_END = /^<\/(?:code|pre)\b/i;

/**
 * Invitation that is copied from the menu of a public group. It is a Markdown link, but must also
 * work in plain text. Also matches a name without an address, so that no text is scanned twice.
 */
const INVITATION =
  /\[((?:\\[[\]\\]|[^[\]\\\n])+)(?:\]\((krt:\/\/confirmJoinPublicChat\/[\w-]+)\))?/g;

const BLOCK = /<h[1-3]\b/i;
const BLOCK_LINES = 20;
const SUMMARY_LENGTH = 200;
/** Longer texts are divided into blocks, so that only visible ones are laid out. */
const LONG = 40_000;
/** Links in later blocks are plain text, because tens of thousands take seconds to create. */
const LINKED_BLOCKS = 10;

/** Changes the text of HTML, except for tags and code. */
function changeText(html: string, change: (text: string) => string): string {
  let depth = 0;
  return html
    .split(TAG)
    .map((piece, place) => {
      if (place % 2 === 0) return depth > 0 ? piece : change(piece);
      if (CODE_BEGIN.test(piece)) depth++;
      else if (CODE_END.test(piece) && depth > 0) depth--;
      return piece;
    })
    .join("");
}

const linkInvitations = (html: string): string =>
  html.replace(INVITATION, (whole, name: string, url: string | undefined) =>
    url ? `<a href="${url}">${name.replace(/\\([[\]\\])/g, "$1")}</a>` : whole,
  );

/**
 * Returns the text of HTML. The HTML is parsed in an inert document, which runs and loads nothing.
 * Emoji pictures are replaced by characters.
 */
function readText(html: string): string {
  const { body } = parseHTML(html);
  for (const picture of body.querySelectorAll(`img.${EMOJI_PICTURE_CLASS}`)) {
    picture.replaceWith(picture.getAttribute("alt") ?? "");
  }
  for (const line of body.querySelectorAll("br")) line.replaceWith(" ");
  return (body.textContent ?? "").trim().replace(/[\r\n]/g, " ");
}

/**
 * Deletes the cached texts if the language or the filter has changed. They contain texts of the
 * interface.
 */
function dropOldTexts(message: ChatMessage): void {
  const version = `${lang.name} ${filterVersion}`;
  if (message.textVersion === version) return;
  message.textVersion = version;
  message.rendered = undefined;
  message.summary = undefined;
}

/** Returns all possible names at the beginning of a text, the longest first. */
function* readNames(text: string): Generator<string> {
  const ends = Array.from(text.matchAll(NAME_END), ({ index }) => index);
  for (const end of ends.reverse()) yield text.slice(0, end);
  yield SHORT_NAME.exec(`@${text}`)?.[0].slice(1) ?? "";
}

let extraFilter: RenderFilter | undefined;
let filterVersion = 0;
const filterChanges = new ListenerSet<[]>();
const label = (key: string): string => `[${lang.string(key)}]`;
const everybody = (): string => lang.string("chat.message.atAll") || "all";

/** Matches mentions of everybody in all languages, but not "@allison" or "a@all-in.one". */
const createEverybodyPattern = (): RegExp => {
  const names = new Set([...EVERYBODY, everybody()]);
  const anyName = [...names].map(escapeRegExp).join("|");
  return new RegExp(`${REGEXP_AT}(?:${anyName})(?!\\w)`, "gi");
};

/** Converts typed mentions to links: "@Ann" becomes "[@Ann](@#12)". */
export function normalizeMentionsInMessage(text: string): string {
  return text.replace(MENTION, (whole, _name, _id, typed: string | undefined, place: number) => {
    for (const name of typed ? readNames(typed) : []) {
      const member = membersStore.guessMemberInCache(name);
      if (!member) continue;
      const around = `${text[place - 1]}${text[place + 1 + name.length]}`;
      // The name belongs to another link.
      if (around === "[]" || around === "()") return whole;
      return `[@${member.displayName}](@#${member.id})${typed?.slice(name.length)}`;
    }
    return whole;
  });
}

function showMention(name: string, id: string, plain: boolean): string {
  if (plain) return `@${name}`;
  const isMe = id === `${getCurrentUser()?.id}`;
  return `<a href="@#${id}"${isMe ? ' class="at-me"' : ""}>@${name}</a>`;
}

/** Formats the mentions in HTML. With `plain`, they aren't links. */
export function linkMentionsInText(html: string, plain = false): string {
  if (!AT.test(html)) return html;
  const linked = html.replace(MENTION_ANCHOR, (_, id: string, name: string) =>
    showMention(name, id, plain),
  );
  const pattern = createEverybodyPattern();
  const name = `@${everybody()}`;
  let marks = 0;
  const markEverybody = () => (++marks > MOST_MARKS ? name : `<span class="at-all">${name}</span>`);
  return changeText(linked, (text) =>
    text
      .replace(MENTION_LINK, (_, name: string, id: string) => showMention(name, id, plain))
      .replace(pattern, markEverybody),
  );
}

function renderText(message: ChatMessage, content: string): string {
  const plain = config.ui["chat.denyShowMemberProfile"];
  const write = (text: string): string =>
    linkMentionsInText(linkInvitations(linkify(escapeHTML(text))), plain);
  if (!message.isShownAsWritten) {
    const html = parseMessage(content);
    // A chat full of larger texts would take a minute to open.
    if (!hasTooManyTags(html)) {
      return config.ui["chat.markdown.html"] ? linkMentionsInText(html, plain) : html;
    }
  } else if (content.length <= LONG) return write(content);
  const parts = cutText(content).map(({ text, lines }, index) => {
    const html = index < LINKED_BLOCKS ? write(text) : escapeHTML(text);
    const height = `style="contain-intrinsic-height: auto ${lines}lh"`;
    return `<span class="app-message-lines" ${height}>${html.replaceAll("<br>", "\n")}</span>`;
  });
  return parts.join("");
}

/**
 * Returns the text of a message as HTML. The HTML is cached, but the filters are applied at each
 * call. It is untrusted and must be sanitized with `sanitizeHTML` before it is inserted into a
 * page.
 */
export function renderChatMessageContent(
  message: ChatMessage,
  ...filters: readonly (MessageFilter | null | undefined)[]
): string {
  const { content } = message;
  dropOldTexts(message);
  if (!message.rendered) {
    const html = renderSafely(message, () => {
      const shown = content ? emojiToImage(renderText(message, content)) : "";
      return (shown && extraFilter?.(shown)) || shown;
    });
    const isLong = (content?.split("\n").length ?? 0) > BLOCK_LINES;
    message.rendered = { html, isBlock: isLong || BLOCK.test(html) };
  }
  const { html } = message.rendered;
  return filters.reduce((text: string, filter) => (filter ? filter(text, message) : text), html);
}

/** Sets the only filter for rendered texts, also for those that are already shown. */
export function onRenderChatMessageContent(filter: RenderFilter | undefined): void {
  if (!filter && !extraFilter) return;
  extraFilter = filter;
  filterVersion += 1;
  filterChanges.call();
}

/** Changes when all messages have to be rendered again. */
export const getRenderFilterVersion = (): number => filterVersion;

export function subscribeRenderFilter(listener: () => void): () => void {
  const { unsubscribe } = filterChanges.add(listener);
  return unsubscribe;
}

export const getChatMessageSender = (message: ChatMessage): Member =>
  membersStore.getMemberOrTemp(Number(message.senderId));

function summarizeObject(message: ChatMessage): string {
  const { type, url, title, topic } = message.objectContent ?? {};
  if (type === "url") return `${label("chat.message.type.url")} ${url ?? ""}`;
  if (type !== "conferenceInvite") return label("chat.message.type.object");
  return `[${String(title || topic || lang.string("conference.inviteTip")).trim()}]`;
}

const summarizeText = (message: ChatMessage): string => readText(renderChatMessageContent(message));
const summarizeEmoji = (): string => label("chat.message.type.emoji");

const SUMMARIES: ByContentType<(message: ChatMessage) => string> = {
  text: summarizeText,
  plain: summarizeText,
  emotion: summarizeEmoji,
  image: ({ isEmotionContent }) =>
    isEmotionContent ? summarizeEmoji() : label("chat.message.type.image"),
  file: ({ fileContent }) => fileContent?.name ?? "",
  code: ({ codeContent }) => codeContent?.name || label("chat.message.type.code"),
  object: summarizeObject,
};

function summarize(message: ChatMessage): string {
  if (isNotificationMessage(message)) return message.summaryText;
  const summarizeKind = findByContentType(SUMMARIES, message.contentType);
  return summarizeKind ? summarizeKind(message) : (message.content ?? "");
}

/** Returns an empty text for invalid content, so that one message can't break the whole page. */
function summarizeAny(message: ChatMessage): string {
  try {
    return summarize(message);
  } catch (error) {
    console.warn("The summary of a message can't be created.", error);
    return "";
  }
}

/** Returns a summary of a message in one line. The summary is cached. */
export function getChatMessageSummaryText(
  message: ChatMessage,
  max = SUMMARY_LENGTH,
  filter: MessageFilter | null = null,
): string {
  if (message.deleted) return label("chat.message.deleted");
  dropOldTexts(message);
  message.summary ??= summarizeAny(message);
  const text = filter ? filter(message.summary, message) : message.summary;
  return limitStringLength(text, max);
}

/** Returns whether a text mentions the user or everybody. */
export function getChatMessageMentionType(text: string | null | undefined): "me" | "all" | false {
  const user = getCurrentUser();
  if (!text || !AT.test(text) || !user?.account) return false;
  if (new RegExp(`@#${user.id}(?!\\d)`).test(text)) return "me";
  // Links identify members by id. Their names are ignored, because they may begin like the user's
  // name.
  const typed = text.replace(MENTION_LINK, "");
  const names = [user.account, user.realname].filter(Boolean).map(escapeRegExp);
  if (new RegExp(`${REGEXP_AT}(?:${names.join("|")})(?!\\w)`, "i").test(typed)) return "me";
  return createEverybodyPattern().test(typed) ? "all" : false;
}
