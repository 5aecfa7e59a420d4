/**
 * Drafts and unsent messages: what the user has written and the server doesn't have yet. They are saved
 * in the account's own database and restored after a restart, a reload or a change of account.
 */
import { db, onInitedDatabase, onLostDatabase, writeToDatabase } from "@/core/db";
import { type CommonChange, changeCommonData, getCommonDataRows } from "@/core/db/common-data";
import type { RawValues } from "@/core/db/entity";
import { flushOnLeave, WriteQueue } from "@/core/db/write-queue";
import { asStop, events, type Stop } from "@/core/events";
import type { ChatMessage } from "@/core/im/chat-message";
import { delay } from "@/utils/delay";
import { isRecord } from "@/utils/is-record";
import { skipLocalID } from "@/utils/local-id";
import { DRAFT, Drafts, PICTURE } from "./drafts";
import { RowFiles } from "./row-files";

export type { DepartingWords, DraftContent, DraftEditor } from "./drafts";

const MESSAGE = "UnsentMessage";
const TYPES = [DRAFT, PICTURE, MESSAGE];

/** A draft is saved within a second of a change. */
const SAVE = { pause: 300, longestWait: 800 };
/** How long a message waits for a slow disk before it is sent, in milliseconds. */
const LONGEST_SAVE = 1000;

interface Save {
  readonly changes: readonly CommonChange[];
  onSaved?(): void;
}

export class UnsentWords {
  private identify: string | undefined;
  private readonly messages = new Map<string, ChatMessage>();
  /** Rows of messages from the last session that aren't restored yet, by gid. */
  readonly returning = new Map<string, RawValues>();
  /**
   * An entry is read only when it is written, all in one transaction: text that leaves a draft and
   * becomes a message is neither lost nor saved twice.
   */
  readonly unsaved = new WriteQueue<string, () => Save>({
    write: (entries) => this.write(entries),
    batchSize: Number.POSITIVE_INFINITY,
    ...SAVE,
  });
  readonly files = new RowFiles();
  readonly drafts = new Drafts((gid) =>
    this.unsaved.add(`${DRAFT} ${gid}`, () => this.drafts.save(gid)),
  );

  /** Reads what is saved of an account. The same account's next login keeps what is in memory. */
  async open(identify: string): Promise<void> {
    if (identify === this.identify) return;
    this.identify = identify;
    this.unsaved.clear();
    this.load([]);
    try {
      await this.files.open(identify);
      const saved = await getCommonDataRows(TYPES);
      const isLost = db.database?.isNew && saved.length === 0;
      const rows = isLost ? await this.files.read() : saved;
      if (identify !== this.identify) return;
      this.load(rows);
      this.files.replaceAll(rows);
    } catch (error) {
      console.error("The drafts and unsent messages can't be read.", error);
    }
  }

  private load(rows: readonly CommonChange[]): void {
    this.messages.clear();
    this.returning.clear();
    for (const key of this.drafts.load(rows)) {
      this.unsaved.add(`${PICTURE} ${key}`, () => ({ changes: [{ type: PICTURE, key }] }));
    }
    for (const { type, key, value } of rows) {
      if (type !== MESSAGE || !isRecord(value)) continue;
      this.returning.set(key, value);
      skipLocalID(Number(value.id) || 0);
    }
  }

  private async write(entries: ReadonlyMap<string, () => Save>): Promise<void> {
    const saves = [...entries.values()].map((read) => read());
    const changes = saves.flatMap((save) => save.changes);
    this.files.add(changes);
    const isWritten = await writeToDatabase(this.identify, () => changeCommonData(changes));
    if (!isWritten) throw new Error("The user's database is not open.");
    for (const save of saves) save.onSaved?.();
  }

  private planMessage(gid: string): void {
    this.unsaved.add(`${MESSAGE} ${gid}`, () => ({
      changes: [
        {
          type: MESSAGE,
          key: gid,
          value: this.messages.get(gid)?.plain() ?? this.returning.get(gid),
        },
      ],
    }));
  }

  /** Keeps a message until the server has it or its writer deletes it. */
  keep(message: ChatMessage): void {
    const { gid } = message;
    this.messages.set(gid, message);
    this.returning.delete(gid);
    this.planMessage(gid);
    this.drafts.arriveAs(message);
    this.drafts.arriveAs(message.attachedFile);
  }

  forget(message: Pick<ChatMessage, "gid" | "cgid">): void {
    if (this.messages.size + this.returning.size === 0) return;
    const { gid, cgid } = message;
    const kept = this.messages.get(gid) ?? this.returning.get(gid);
    // A colleague's message in another chat could have the same gid.
    if (kept?.cgid !== cgid) return;
    this.messages.delete(gid);
    this.returning.delete(gid);
    this.planMessage(gid);
  }

  saveAll(): void {
    this.drafts.saveAll();
    for (const gid of [...this.messages.keys(), ...this.returning.keys()]) this.planMessage(gid);
  }

  /** Resolves when everything is saved, at the latest after a moment. */
  async saveNow(): Promise<void> {
    await Promise.race([this.unsaved.flush(), delay(LONGEST_SAVE)]);
  }
}

export const unsentWords = new UnsentWords();

export const startUnsentWords = (): Stop =>
  asStop(
    onInitedDatabase((identify) => unsentWords.open(identify)),
    flushOnLeave(unsentWords.unsaved),
    flushOnLeave(unsentWords.files.unsaved),
    onLostDatabase(() => unsentWords.saveAll()),
    events.on("file.upload.dismissed", ({ originFile }) => unsentWords.drafts.arriveAs(originFile)),
  );
