/** The local database of an account, with its chats, messages and members. */
import type { Dexie, DexieOptions, Table } from "dexie";
import { CodedError } from "@/utils/coded-error";
import { isRecord } from "@/utils/is-record";
import { getStoreItem, setStoreItem } from "@/utils/store";
import type { Schema } from "./schema";

export type StoredRow = Record<string, unknown>;

export interface CommonRow {
  id?: number;
  type: string;
  key: string;
  value: unknown;
}

const RECORD_TABLES = ["ChatMessage", "Chat", "Member"] as const;
export type RecordTable = (typeof RECORD_TABLES)[number];

const RECENT_CHATS = "&gid,lastSummary,timeText";
const COMMON = "++id,*type,*key,[type+key],value";
const NOTIFICATION = "notification";

/** Loaded on demand, because pages start without a database. */
const loadLibrary = async () => (await import("dexie")).Dexie;

const schemas = new Map<RecordTable, Schema>();

/** Called when a record class is loaded. The schema defines the table's indexes. */
export function registerRecordSchema(table: RecordTable, schema: Schema): void {
  schemas.set(table, schema);
}

const definitionOf = (table: RecordTable): string => schemas.get(table)?.indexFormat ?? "";

/** Declares all released versions, so that each of them can be upgraded. */
function declareVersions(database: Dexie): void {
  const ChatMessage = definitionOf("ChatMessage");
  const Chat = definitionOf("Chat");
  const Member = definitionOf("Member");
  const records = { ChatMessage, Chat, Member };
  const history: readonly Record<string, string | null>[] = [
    { ChatMessage },
    { ChatMessage, RecentChats: RECENT_CHATS },
    { ChatMessage, RecentChats: RECENT_CHATS, Member },
    { ChatMessage, RecentChats: RECENT_CHATS, Member, Chat },
    { ...records, RecentChats: null },
    records,
    records,
    { ...records, common: COMMON },
    { ...records, common: COMMON },
  ];
  for (const [index, tables] of history.entries()) database.version(index + 1).stores(tables);
  database
    .version(UserDatabase.VERSION)
    .stores({ ...records, common: COMMON })
    .upgrade(async (transaction) => {
      await transaction.table("Chat").where("gid").equalsIgnoreCase(NOTIFICATION).delete();
      await transaction.table("ChatMessage").where("cgid").equalsIgnoreCase(NOTIFICATION).delete();
    });
}

const namesOf = (error: unknown): string[] => {
  if (typeof error !== "object" || error === null) return [];
  const inner: unknown = Reflect.get(error, "inner");
  return [String(Reflect.get(error, "name")), ...(inner === error ? [] : namesOf(inner))];
};

/** Errors that mean the stored data doesn't match the tables. */
const MISFITS: ReadonlySet<string> = new Set([
  "UpgradeError",
  "VersionError",
  "SchemaError",
  "ConstraintError",
  "DataError",
  "InvalidTableError",
  "MissingAPIError",
]);

/**
 * Other errors are temporary, such as a full disk or a blocked access. They are no reason to delete
 * data.
 */
const canNeverOpen = (error: unknown): boolean => namesOf(error).some((name) => MISFITS.has(name));

const isDiskFull = (error: unknown): boolean => namesOf(error).includes("QuotaExceededError");

/** Names of the databases that were opened on this computer. */
const KNOWN_DATABASES = "KNOWN_DATABASES";

function isKnown(name: string): boolean {
  const known = getStoreItem(KNOWN_DATABASES);
  return isRecord(known) && Object.hasOwn(known, name);
}

function remember(name: string): void {
  if (isKnown(name)) return;
  try {
    setStoreItem(KNOWN_DATABASES, { ...Object(getStoreItem(KNOWN_DATABASES)), [name]: true });
  } catch (error) {
    console.warn(
      `The marker that detects a loss of the database "${name}" could not be saved.`,
      error,
    );
  }
}

type UpgradeListener = (event: IDBVersionChangeEvent, transaction: IDBTransaction | null) => void;

/** Wraps the browser's `indexedDB` and reports upgrades. */
const watchUpgrades = (onUpgrade: UpgradeListener): IDBFactory => ({
  open(name, version) {
    const request = indexedDB.open(name, version);
    request.addEventListener("upgradeneeded", (event) => onUpgrade(event, request.transaction));
    return request;
  },
  deleteDatabase: (name) => indexedDB.deleteDatabase(name),
  databases: () => indexedDB.databases(),
  cmp: (first, second) => indexedDB.cmp(first, second),
});

/** Reads the rows that don't exist on the server from a database that can't be opened normally. */
async function rescueCommonRows(identify: string): Promise<CommonRow[]> {
  const rows: CommonRow[] = [];
  const Library = await loadLibrary();
  // Opens with its current version, because no versions are declared.
  const database = new Library(identify, { autoOpen: false });
  try {
    await database.open();
    if (database.tables.some(({ name }) => name === "common")) {
      await database.table<CommonRow>("common").each((row) => rows.push(row));
    }
  } catch (error) {
    console.warn(`Only ${rows.length} rows of "common" could be read.`, error);
  } finally {
    database.close();
  }
  return rows;
}

export class UserDatabase {
  static readonly VERSION = 10;

  readonly identify: string;
  readonly options: DexieOptions;
  db: Dexie | null = null;
  /** Whether the database is open, unless the browser has closed it. */
  isInUse = false;
  private opening: Promise<Dexie> | null = null;
  /**
   * The running upgrade. Contains the reason if it is aborted, which the library doesn't report.
   */
  private upgrade: IDBTransaction | null = null;
  /** Whether the browser has created the database again since it was last open. */
  private isCreated = false;
  private isLost = false;

  /** @param identify identifies the account and names the database */
  constructor(identify: string, options: DexieOptions = {}) {
    this.identify = identify;
    this.options = {
      indexedDB: watchUpgrades((event, transaction) => {
        this.upgrade = transaction;
        this.isCreated ||= event.oldVersion === 0;
      }),
      ...options,
      autoOpen: false,
    };
  }

  async init(): Promise<Dexie> {
    const missing = RECORD_TABLES.filter((table) => !schemas.has(table));
    if (missing.length > 0) {
      throw new Error(`The tables ${missing.join(", ")} have no schema: load their records first.`);
    }
    const Library = await loadLibrary();
    const database = new Library(this.identify, this.options);
    declareVersions(database);
    this.db = database;
    return database;
  }

  get isOpen(): boolean {
    return this.db?.isOpen() ?? false;
  }

  get chatMessages(): Table<StoredRow, number> | null {
    return this.openTable("ChatMessage");
  }

  get members(): Table<StoredRow, number> | null {
    return this.openTable("Member");
  }

  get chats(): Table<StoredRow, string> | null {
    return this.openTable("Chat");
  }

  get common(): Table<CommonRow, number> | null {
    return this.openTable("common");
  }

  get all(): Table[] | null {
    return this.db && this.isOpen ? this.db.tables : null;
  }

  /** Also works while the database is closed, if it was open before. */
  getTable<Row = StoredRow, Key = unknown>(name: string): Table<Row, Key> {
    if (!this.db) throw new Error(`The database "${this.identify}" was never opened.`);
    return this.db.table(name);
  }

  /** Opens the database. If it can't be upgraded, it is created again. */
  async open(): Promise<Dexie> {
    this.opening ??= this.openOrRebuild().finally(() => {
      this.opening = null;
    });
    const database = await this.opening;
    this.isInUse = true;
    if (this.isCreated) this.isLost = isKnown(this.identify);
    this.isCreated = false;
    remember(this.identify);
    return database;
  }

  /**
   * Returns true once if the content is lost. After a failed write on a full disk, browsers can
   * replace all databases with empty ones, without reporting an error.
   */
  takeLoss(): boolean {
    const { isLost } = this;
    this.isLost = false;
    return isLost;
  }

  /** Closes the database without deleting it. */
  destroy(): void {
    this.isInUse = false;
    this.db?.close();
  }

  private get upgradeError(): unknown {
    return this.upgrade?.error;
  }

  private openTable<Row, Key>(name: string): Table<Row, Key> | null {
    return this.db && this.isOpen ? this.db.table(name) : null;
  }

  private async openOrRebuild(): Promise<Dexie> {
    const database = this.db ?? (await this.init());
    if (database.isOpen()) return database;
    this.upgrade = null;
    try {
      return await database.open();
    } catch (error) {
      database.close();
      try {
        const cause = this.upgradeError ?? error;
        if (!canNeverOpen(cause)) throw cause;
        console.error(
          `The database "${this.identify}" can't be upgraded and is created again.`,
          cause,
        );
        return await this.rebuild();
      } catch (lastError) {
        throw new CodedError(isDiskFull(lastError) ? "ENOSPC" : "USER_DATA_PATH_DENY", {
          error: lastError,
          detail: String(lastError),
        });
      }
    }
  }

  /**
   * Creates the database again. Keeps the rows of "common"; other records are loaded from the
   * server.
   */
  private async rebuild(): Promise<Dexie> {
    const commonRows = await rescueCommonRows(this.identify);
    const Library = await loadLibrary();
    await Library.delete(this.identify);
    const database = await this.init();
    await database.open();
    await database.table("common").bulkPut(commonRows);
    return database;
  }
}
