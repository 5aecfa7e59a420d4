/*
 * Builds any message of a chat on request from the plan's seed, the chat's timeline and the lines
 * written by hand, without keeping the results. The position in the chat gives a minute, chat
 * number and minute give the id, and the id gives the gid. Lookups by gid or id go the same way
 * backwards and end in the same method as a lookup by position, so all agree on the content. Files
 * are settled separately and replace the content that was worked out before.
 */
import { type Attachment, anyPicture, anyText, describe, isPicture } from "./attachments";
import type { Chats, SeededChat } from "./chats";
import type { People } from "./people";
import { mix, pick } from "./seed";
import { EMOJI, SENTENCES, SNIPPETS } from "./talk";
import type { CompanyPlan, Message } from "./types";
import { BOT, type WrittenMessage } from "./written";

/**
 * With 20 sentences and no shift, the indexes 0, 1 and 2 would choose the places 0, 17 and 14.
 */
const STEP = 17;

interface PreparedFile {
  id: number;
  attachment: Attachment;
}

type Content = Pick<Message, "content" | "contentType"> & Partial<Message>;

/** The messages of the prepared company, generated on request. */
export class Messages {
  constructor(
    private readonly plan: CompanyPlan,
    private readonly people: People,
    private readonly chats: Chats,
  ) {}

  at(chat: SeededChat, index: number): Message {
    const minute = chat.timeline.minuteOf(index);
    const id = this.chats.calendar.idOf(chat.number, minute);
    const written = chat.written.get(index);
    const base = { id, index, gid: messageGid(this.plan.seed, id), cgid: chat.gid };
    const more = { date: minute * 60, type: "normal", data: "", deleted: false };
    const said = written ? this.fromWritten(chat, index, written) : this.computed(chat, index);
    // The order of the spreads matters: what was said comes last and replaces the defaults, such
    // as user 0 or the type "normal".
    const message: Message = { user: 0, ...base, ...more, ...said };
    const file = this.file(chat, index);
    if (!file) return message;
    // The description needs the sender, gid and date, so the message has to be complete before its
    // content is exchanged. The sender stays the one chosen above.
    const content = describe(file.attachment, file.id, message.gid, message.user, message.date);
    const contentType = isPicture(file.attachment) ? "image" : "file";
    return { ...message, contentType, content: JSON.stringify(content) };
  }

  byId(id: number): Message | undefined {
    const { chat: number, minute } = this.chats.calendar.placeOf(id);
    if (number >= this.chats.count) return undefined;
    const chat = this.chats.at(number);
    // The count up to a minute is also the index of the last message by then, as indexes start at
    // 1. An id whose minute has no message would end at an earlier one, so the minute is compared:
    // with messages at 10 and 14, minute 12 leads to the one at 10 and is refused.
    const index = chat.timeline.countUpTo(minute);
    if (index === 0 || chat.timeline.minuteOf(index) !== minute) return undefined;
    return this.at(chat, index);
  }

  /** The gid of a prepared message ends with its id. */
  byGid(gid: string): Message | undefined {
    // A gid ending in 0000000004d2 stands for id 1234. The ending alone isn't enough, so the whole
    // gid is compared with that of the message found.
    const id = Number.parseInt(gid.slice(-12), 16);
    const message =
      Number.isNaN(id) || id >= this.chats.calendar.nextId ? undefined : this.byId(id);
    return message?.gid === gid ? message : undefined;
  }

  /** The file of a message. Its id is that of the message that it was first sent with. */
  file(chat: SeededChat, index: number): PreparedFile | undefined {
    const written = chat.written.get(index);
    // A forwarded file keeps the id of its first message, so all copies share one id.
    if (written?.forwardedFile) return this.findFile(written.forwardedFile);
    // A written message without an attachment doesn't get a computed one, and a recalled message
    // loses its own.
    const attachment = written ? written.attachment : this.computedAttachment(chat, index);
    if (!attachment || written?.recalled) return undefined;
    return { id: this.chats.calendar.idOf(chat.number, chat.timeline.minuteOf(index)), attachment };
  }

  /** All forwarded files, each with the chat that it was forwarded to. */
  *forwardedFiles(): Iterable<{ id: number; cgid: string }> {
    for (const { gid, written } of this.chats.prepared()) {
      for (const { forwardedFile } of written.values()) {
        const file = forwardedFile && this.findFile(forwardedFile);
        if (file) yield { id: file.id, cgid: gid };
      }
    }
  }

  /**
   * Looks in the chats of that name for the first attachment with the wanted name. The result
   * passes through `file`, so a recalled original gives nothing.
   */
  private findFile(wanted: { chat: string; name: string }): PreparedFile | undefined {
    for (const chat of this.chats.prepared()) {
      if (chat.name !== wanted.chat) continue;
      for (const [index, { attachment }] of chat.written) {
        if (attachment?.name === wanted.name) return this.file(chat, index);
      }
    }
    return undefined;
  }

  private computedAttachment(chat: SeededChat, index: number): Attachment | undefined {
    const hash = this.hash(chat, index);
    // About one message in 67 is a picture. It is tested first, so a hash that 83 divides too is
    // still a picture.
    if (hash % 67 === 0) return anyPicture(hash);
    return hash % 83 === 0 ? anyText(hash) : undefined;
  }

  /**
   * `computed` and `computedAttachment` share this hash, so a change to it alters both texts and
   * files.
   */
  private hash(chat: SeededChat, index: number): number {
    return mix(this.plan.seed, chat.number, index, 7);
  }

  private fromWritten(chat: SeededChat, index: number, written: WrittenMessage): Content {
    const data: Record<string, unknown> = { ...written.data };
    if (written.answers) {
      const minute = chat.timeline.minuteOf(index - written.answers);
      // The target is found by position: `answers: 2` at index 50 refers to the id of message 48.
      data.replyTo = this.chats.calendar.idOf(chat.number, minute);
    }
    if (written.forwarded) {
      const user = this.people.idOfWritten(written.forwarded);
      // Dates the original 90 minutes before the message that forwards it, in seconds.
      const date = (chat.timeline.minuteOf(index) - 90) * 60;
      data.forwardFrom = { gid: messageGid(this.plan.seed, user), user, date };
    }
    if (written.until !== undefined) {
      data.type ??= "bulletin";
      // `start` is in milliseconds and `until` in minutes, so 60 adds 3,600,000. A type already in
      // the data is kept.
      data.expiration = this.plan.start + written.until * 60_000;
    }
    return {
      user: written.who === BOT ? 0 : this.people.idOfWritten(written.who),
      type: written.type ?? (written.until === undefined ? "normal" : "bulletin"),
      contentType: written.contentType,
      content: written.recalled ? "" : this.textOf(written),
      data: Object.keys(data).length === 0 ? "" : data,
      deleted: written.recalled ?? false,
    };
  }

  private textOf(written: WrittenMessage): string {
    if (typeof written.content !== "string") return JSON.stringify(written.content);
    return written.content.replace(/\{([a-z.]+)\}/g, (_, account: string) => {
      const person = this.people.byId(this.people.idOfWritten(account));
      return `[@${person?.realname || account}](@#${person?.id})`;
    });
  }

  private computed(chat: SeededChat, index: number): Content {
    const { seed } = this.plan;
    const hash = this.hash(chat, index);
    // Lets one person send up to three messages in a row. The length of the runs is chosen anew
    // for each block of eight indexes; with 3, the indexes 9, 10 and 11 all give turn 3.
    const turn = Math.floor(index / (1 + (mix(seed, chat.number, index >> 3) % 3)));
    const members = chat.type === "system" ? [this.people.idOfWritten("admin")] : chat.members;
    const user = pick(members, seed, chat.number, turn);
    // Code is tested before emoji, so a hash that both 41 and 23 divide gives code.
    if (hash % 41 === 0) {
      return { user, contentType: "code", content: JSON.stringify(pick(SNIPPETS, hash)) };
    }
    if (hash % 23 === 0) {
      const content = JSON.stringify({ type: "emoji", content: pick(EMOJI, hash) });
      return { user, contentType: "emotion", content };
    }
    const sentences = SENTENCES[chat.language];
    // Each round goes once through all sentences and starts at its own shift, so that rounds don't
    // simply repeat.
    const round = Math.floor(index / sentences.length);
    // STEP has no divisor in common with the number of sentences, so none follows itself.
    const place = (index * STEP + mix(seed, chat.number, round)) % sentences.length;
    return { user, contentType: "plain", content: sentences[place] ?? "" };
  }
}

function messageGid(seed: number, id: number): string {
  // The head comes from a hash of the id reduced to 31 bits, while the tail holds the full id in
  // exactly 12 digits, which `byGid` cuts off again.
  const head = mix(seed, id % 2 ** 31, 5)
    .toString(16)
    .padStart(8, "0");
  return `${head}-3e55-4a9e-9e00-${id.toString(16).padStart(12, "0")}`;
}
