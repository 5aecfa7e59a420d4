import { type Attachment, isPicture, type Motif } from "./attachments";

/** Sender of the bot's messages. No person has this account. */
export const BOT = "tavobot";

/** One message of a written conversation. `{account}` in a text becomes a mention. */
export interface WrittenMessage {
  who: string;
  /** Minutes before the start. */
  ago: number;
  content: string | Readonly<Record<string, unknown>>;
  contentType: string;
  type?: string;
  /** Replies to the message so many places earlier. */
  answers?: number;
  recalled?: true;
  /** For a forwarded message, the account of its first sender. */
  forwarded?: string;
  data?: Readonly<Record<string, unknown>>;
  /** For an announcement, the minutes from the start until it expires. */
  until?: number;
  attachment?: Attachment;
  /** The file of another chat that this message forwards. */
  forwardedFile?: { chat: string; name: string };
}

type More = Partial<Omit<WrittenMessage, "who" | "ago" | "content">>;

export const say = (
  who: string,
  ago: number,
  content: string,
  more: More = {},
): WrittenMessage => ({
  who,
  ago,
  content,
  contentType: "plain",
  ...more,
});

export const markdown = (who: string, ago: number, content: string, more: More = {}) =>
  say(who, ago, content, { contentType: "text", ...more });

export const code = (who: string, ago: number, lang: string, name: string, text: string) => ({
  ...say(who, ago, ""),
  contentType: "code",
  content: { lang, code: text, name },
});

export const emoji = (who: string, ago: number, shortname: string): WrittenMessage => ({
  ...say(who, ago, ""),
  contentType: "emotion",
  content: { type: "emoji", content: shortname },
});

export const link = (who: string, ago: number, url: string): WrittenMessage => ({
  ...say(who, ago, ""),
  contentType: "object",
  content: { type: "url", url },
});

export const attach = (who: string, ago: number, attachment: Attachment) =>
  say(who, ago, "", { contentType: isPicture(attachment) ? "image" : "file", attachment });

export const picture = (
  who: string,
  ago: number,
  name: string,
  motif: Motif,
  width = 1280,
  height = 800,
) => attach(who, ago, { name, motif, width, height });

/** Forwards a file of the chat with this name; `from` sent it there. */
export const forwardFile = (who: string, ago: number, name: string, chat: string, from: string) =>
  say(who, ago, "", { contentType: "file", forwarded: from, forwardedFile: { chat, name } });

export const file = (who: string, ago: number, name: string, type: string, content: string) =>
  attach(who, ago, { name, type, content });
