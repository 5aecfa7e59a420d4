/**
 * Saves copies of the accounts in files. If the disk is full, the browser can replace its storage by
 * an empty one, but files remain.
 */
import { flushOnLeave, WriteQueue } from "@/core/db/write-queue";
import { asStop, events, type Stop } from "@/core/events";
import platform from "@/platform";
import { isRecord } from "@/utils/is-record";
import { md5 } from "@/utils/md5";
import { getStoreItem, setStoreItem } from "@/utils/store";
import { type AccountCopy, copyAccount, getAllUsersFromStore, restoreAccounts } from "./user-store";

/** Storage key. It is missing when the browser has created its storage again. */
const COPIED = "ACCOUNTS_COPIED";
const FILE = "account.json";

/** The files contain login keys, so only the user may read them. */
const PRIVATE = { recursive: true, mode: 0o700 };

const isCopy = (value: unknown): value is AccountCopy =>
  isRecord(value) && typeof value.identify === "string" && isRecord(value.record);

/** Each account has a folder, which is deleted together with unfinished files. */
const getFolder = (name = ""): string =>
  platform.call("os.createUserDataPath", "", name, "accounts");

const unsaved = new WriteQueue<string, AccountCopy | undefined>({
  async write(copies) {
    const { fs } = platform.modules;
    // On a full disk, a file can't be replaced by one without the key, but it can be deleted.
    for (const [identify, copy] of copies) {
      if (!copy?.record.authKey) await fs.remove(getFolder(md5(identify)));
    }
    for (const [identify, copy] of copies) {
      if (!copy) continue;
      const folder = getFolder(md5(identify));
      await fs.mkdirs(folder, PRIVATE);
      await fs.outputJson(`${folder}/${FILE}`, copy, 0);
    }
  },
});

function save(identify: string): void {
  const copy = copyAccount(identify);
  unsaved.add(identify, copy);
  if (!copy?.record.authKey) void unsaved.flush();
}

async function restoreFromFiles(): Promise<void> {
  try {
    const { fs } = platform.modules;
    const names = await fs.readdir(getFolder()).catch(() => []);
    const copies = names.map((name) => fs.readJson(`${getFolder(name)}/${FILE}`));
    restoreAccounts((await Promise.all(copies)).filter(isCopy));
    setStoreItem(COPIED, true);
  } catch (error) {
    console.error("The saved accounts can't be restored.", error);
  }
}

/** Restores the accounts if the browser has lost them. */
export async function restoreLostAccounts(): Promise<void> {
  if (!getStoreItem(COPIED)) await restoreFromFiles();
  // The last changes may be missing, because a page that is being closed can't finish its files.
  for (const identify of Object.keys(getAllUsersFromStore())) save(identify);
}

export const startAccountFiles = (): Stop =>
  asStop(events.on("user.store.change", save), flushOnLeave(unsaved));
