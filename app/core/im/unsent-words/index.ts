/**
 * Drafts and unsent messages: everything that the user has written and that isn't on the server
 * yet. It is saved in the account's database and restored after a restart, a reload or a change of
 * account.
 */
import { onInitedDatabase, onLostDatabase, writeToDatabase } from "@/core/db";
import { type CommonChange, changeCommonData, getCommonDataRows } from "@/core/db/common-data";
import type { RawValues } from "@/core/db/entity";
import { flushOnLeave, WriteQueue } from "@/core/db/write-queue";
import { asStop, events, type Stop } from "@/core/events";
import type { ChatMessage } from "@/core/im/chat-message";
import { isUserVerified } from "@/core/profile";
import { delay } from "@/utils/delay";
import { isRecord } from "@/utils/is-record";
import { skipLocalID } from "@/utils/local-id";
import { DRAFT, Drafts, PICTURE } from "./drafts";
import { RowFiles } from "./row-files";

export type { DepartingWords, DraftContent, DraftEditor } from "./drafts";

const MESSAGE = "UnsentMessage";
/** Type of a row without content. It is missing when the browser has created the database again. */
const COPIED = "UnsentWordsCopied";
const TYPES = [DRAFT, PICTURE, MESSAGE, COPIED];

/** Drafts are saved within a second. */
const SAVE = { pause: 300, longestWait: 800 };
/** Maximum time in milliseconds that a message waits for the database before it is sent. */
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
   * Entries are only read when they are written, in a single transaction. Text that moves from a
   * draft to a message is therefore neither lost nor saved twice.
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

  /**
   * Loads the saved data of an account. The same account's data is only loaded again after a logout,
   * because another window may have changed it since, and only if everything was saved.
   */
  async open(identify: string): Promise<void> {
    const isOther = identify !== this.identify;
    if (!isOther && (isUserVerified() || this.unsaved.size > 0)) return;
    this.identify = identify;
    this.unsaved.clear();
    if (isOther) this.load([]);
    try {
      await this.files.open(identify);
      const saved = await getCommonDataRows(TYPES);
      // The files are only read if the database was lost, because they may still contain what was
      // sent just before a crash. On a full disk, the new one may only have some of the rows.
      const isLost = !saved.some(({ type }) => type === COPIED);
      const rows = isLost ? [...(await this.files.read()), ...saved] : saved;
      if (identify !== this.identify) return;
      this.load(rows);
      this.files.replaceAll(rows);
      if (isLost) this.saveAll();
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

  /** Saves a message until the server has received it or the user deletes it. */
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
    // A message from another member in another chat can have the same gid.
    if (kept?.cgid !== cgid) return;
    this.messages.delete(gid);
    this.returning.delete(gid);
    this.planMessage(gid);
  }

  saveAll(): void {
    this.unsaved.add(COPIED, () => ({ changes: [{ type: COPIED, key: "", value: true }] }));
    this.drafts.saveAll();
    for (const gid of [...this.messages.keys(), ...this.returning.keys()]) this.planMessage(gid);
  }

  /** Resolves when everything is saved, or after a timeout. */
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
