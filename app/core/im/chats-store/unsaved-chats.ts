import { putRows, writeToDatabase } from "@/core/db";
import { WriteQueue } from "@/core/db/write-queue";
import type { Chat } from "@/core/im/chat";

/** Number of chats per transaction, to keep transactions short. */
const WRITTEN_AT_ONCE = 200;

/** Writes changed chats to the user's database, and removes deleted ones from it. */
export class UnsavedChats extends WriteQueue<string, Chat> {
  /** The database contains chats that no longer exist, so the next write deletes all rows first. */
  private mustClearTable = false;

  /** @param getAccount returns the account that the chats belong to */
  constructor(getAccount: () => string | undefined) {
    super({ write: (chats) => this.write(getAccount(), chats), batchSize: WRITTEN_AT_ONCE });
  }

  override clear(): void {
    super.clear();
    this.mustClearTable = false;
  }

  /** The chats that are added next replace all chats in the database. */
  replaceAll(): void {
    super.clear();
    this.mustClearTable = true;
  }

  private async write(
    account: string | undefined,
    chats: ReadonlyMap<string, Chat>,
  ): Promise<void> {
    const mustClear = this.mustClearTable;
    const kept = [...chats.values()].filter(({ isDeleted }) => !isDeleted);
    const gone = [...chats.values()].filter(({ isDeleted }) => isDeleted);
    const isWritten = await writeToDatabase(account, ({ chats: table }) => {
      if (!table) throw new Error("The database is not open.");
      return table.db.transaction("rw", table, async () => {
        if (mustClear) await table.clear();
        const refused = await putRows(
          table,
          kept.map((chat) => chat.plain()),
        );
        await table.bulkDelete(gone.map(({ gid }) => gid));
        return refused;
      });
    });
    if (!isWritten) throw new Error("The user's database is not open.");
    if (mustClear) this.mustClearTable = false;
  }
}
