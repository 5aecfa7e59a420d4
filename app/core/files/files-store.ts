/** Stores one record for each file and picture of all chats. */
import { onInitedDatabase, onLostDatabase, writeToDatabase } from "@/core/db";
import {
  changeCommonData,
  getCommonDataItem,
  getCommonDataItems,
  putCommonDataItem,
} from "@/core/db/common-data";
import { DataStore, type StoreOptions } from "@/core/db/datastore";
import { asStop, type Stop } from "@/core/events";
import type { ChatMessage } from "@/core/im/chat-message";
import { isLocalID } from "@/utils/local-id";
import { toSearchWords } from "@/utils/search-text";
import { getChatsLink } from "./chats-link";
import { FileData, type FileSource } from "./file-data";

const PUBLISH_PAUSE = 50;
const P2P_FILE_PATH = "P2pFilePath";
const SAVED_FILE_PATH = "SavedFilePath";

const hasFile = ({ isFileContent, isImageContent }: ChatMessage): boolean =>
  isFileContent || isImageContent;

const byID = (a: FileData, b: FileData): number => (b.id ?? 0) - (a.id ?? 0);

const byTime = (a: FileData, b: FileData): number => (b.time ?? 0) - (a.time ?? 0);

/** Returns what a forwarded file has in common with the original one. */
const describe = ({ data: { gid, id, name, size, type } }: FileData): string =>
  JSON.stringify([gid, id, name, size, type]);

const isCopyOf = (held: FileData, file: FileData): boolean =>
  describe(held) === describe(file) && (!file.originFile || held.originFile === file.originFile);

/** Whether a file belongs to a message that the server knows. */
const isSent = ({ messageID }: FileData): boolean =>
  messageID !== undefined && !isLocalID(messageID);

/** Prefix of gids that no sender can guess. */
const CLASH = crypto.randomUUID();

export class FilesStore extends DataStore<FileData, string, FileSource> {
  /** Paths outside the cache by server id, because the cache only finds its own files. */
  private savedPaths = new Map<string, unknown>();

  constructor(identify?: string) {
    super("File", identify, { key: "gid", channelDelayTime: PUBLISH_PAUSE });
  }

  /** Transfers of the previous account must not notify this one. */
  override reset(identify: string): boolean {
    if (identify !== this.identify) for (const file of this.all) file.onChange = undefined;
    return super.reset(identify);
  }

  async open(identify: string): Promise<void> {
    if (!this.reset(identify)) return;
    this.savedPaths = new Map();
    try {
      const paths = await getCommonDataItems(SAVED_FILE_PATH);
      if (identify === this.identify) this.savedPaths = paths;
    } catch (error) {
      console.warn("The paths of saved files can't be loaded.", error);
    }
  }

  /** Saves the path of a file that the user chose or sent, or that it was deleted. */
  private rememberPath({ id, cachePath, userSavePath, originFile }: FileData): void {
    const key = String(id);
    const known = this.savedPaths.get(key) ?? "";
    const source = originFile instanceof File ? originFile.path : "";
    const isOwnPlace = [userSavePath, source, known].includes(cachePath);
    const path = (isOwnPlace && cachePath) || "";
    if (!id || path === known) return;
    this.savedPaths.set(key, path);
    this.savePaths([key]);
  }

  savePaths(keys: Iterable<string> = this.savedPaths.keys()): void {
    const changes = Array.from(keys, (key) => ({
      type: SAVED_FILE_PATH,
      key,
      value: this.savedPaths.get(key),
    }));
    writeToDatabase(this.identify, () => changeCommonData(changes)).catch(console.warn);
  }

  /** Updates existing records instead of replacing them, because views and transfers share them. */
  override store(
    records: FileSource | readonly FileSource[] | null | undefined,
    { skipPublish = false }: StoreOptions<FileData, string, FileSource> = {},
  ): FileData[] {
    if (!records) return [];
    const list = (Array.isArray(records) ? records : [records]) as readonly FileSource[];
    const held = list.map((record) => this.hold(FileData.create(record)));
    super.store(held, { skipPublish });
    return held;
  }

  private hold(given: FileData): FileData {
    const gid = this.findGid(given);
    const file = gid === given.gid ? given : new FileData({ ...given.data, gid });
    const held = this.peekCacheItem(gid);
    if (held && held !== file) {
      // The listener would store the record again.
      held.onChange = undefined;
      const { networking: _, ...fields } = file.data;
      held.change(fields);
    }
    const kept = held ?? file;
    const savedPath = this.savedPaths.get(String(file.id));
    if (!held && !file.cachePath && typeof savedPath === "string") file.setCachePath(savedPath);
    kept.onChange = () => this.follow(kept);
    return kept;
  }

  /**
   * Senders choose the gids of their files. Only copies share a record, otherwise a message could
   * change the files of others.
   */
  private findGid(file: FileData): string {
    const { gid, id, messageID } = file;
    const held = this.peekCacheItem(gid);
    if (!held || held.messageID === messageID) return gid;
    const isOther =
      isSent(held) && isSent(file) ? !isCopyOf(held, file) : held.id && id && held.id !== id;
    return isOther ? `${CLASH}-${id}-${messageID}` : gid;
  }

  /** Saves the path of the local copy in the message. */
  private follow(file: FileData): void {
    this.rememberPath(file);
    const { messageID, cachePath, gid } = file;
    const { messages } = getChatsLink();
    const message = messageID ? messages.peekCacheItem(messageID) : undefined;
    if (message && (message.cacheFilePath ?? "") !== (cachePath ?? "")) {
      message.cacheFilePath = cachePath ?? undefined;
      messages.channel.publish(message);
    }
    if (this.peekCacheItem(gid) === file) super.store(file);
  }

  followMessages(messages: readonly ChatMessage[]): void {
    const { messages: store } = getChatsLink();
    const files = messages.flatMap((message) => {
      // Only for cached messages, because a whole history would need too much memory.
      if (message.isInLocal || !store.hasCacheItem(message.id)) return [];
      if (message.isFileContent && message.retracted) return this.withdraw(message) ?? [];
      return hasFile(message) && !message.isEmotionContent ? FileData.fromMessage(message) : [];
    });
    if (files.length > 0) this.store(files);
  }

  /**
   * Removes the server id of a recalled message's file, unless another message contains the same
   * file.
   */
  private withdraw(message: ChatMessage): FileData | undefined {
    const { cgid, id, fileContent } = message;
    const named = fileContent ? this.getFile(fileContent.gid) : null;
    const file =
      named?.messageID === id
        ? named
        : this.getChatFiles(cgid).find(({ messageID }) => messageID === id);
    if (!file) return undefined;
    const [other] = getChatsLink().messages.filter(({ deleted, fileContent: content }) => {
      return !deleted && content?.gid === file.gid && Number(content.id) === file.id;
    });
    if (other) return FileData.fromMessage(other);
    file.data = { ...file.data, id: undefined };
    return file;
  }

  getFile(gid: string): FileData | null {
    return this.getItemFromCache(gid) ?? null;
  }

  getFiles(gids: readonly string[]): (FileData | null)[] {
    return gids.map((gid) => this.getFile(gid));
  }

  /** Returns the file of a message. Creates the record if it doesn't exist. */
  getMessageFile(messageOrID: ChatMessage | number | null | undefined): FileData | null {
    const message =
      typeof messageOrID === "number"
        ? getChatsLink().messages.getMessage(messageOrID)
        : messageOrID;
    if (!message) {
      console.error("The message of a file was not found.", messageOrID);
      return null;
    }
    if (!hasFile(message)) return null;
    const file = FileData.fromMessage(message);
    return this.getFile(this.findGid(file)) ?? this.store(file)[0] ?? null;
  }

  /** Returns the uploaded files of a chat, the newest first. An empty type includes pictures. */
  getChatFiles(cgid: string, messageType = "file"): FileData[] {
    return this.filter(
      (file) =>
        file.cgid === cgid &&
        file.isInRemote &&
        (messageType === "" || file.messageType === messageType),
    ).sort(byID);
  }

  /** Returns the running and failed uploads of a chat. */
  getChatUploadingFiles(cgid: string): FileData[] {
    return this.filter(
      (file) => file.cgid === cgid && file.isInLocal && file.networking.type === "uploading",
    ).sort(byTime);
  }

  /**
   * Reads files from the saved messages and stores them.
   *
   * @param cgid a chat, or all chats if empty
   * @param limit maximum number of messages, some of which may have no file; 0 for all
   */
  async loadChatFiles(
    cgid: string | null = null,
    category = "",
    limit = 0,
    offset = 0,
    reverse = true,
    includeLocal = false,
    contentTypes = "file",
  ): Promise<FileData[]> {
    const { identify } = this;
    const types = contentTypes.split(",");
    const messages = await getChatsLink().readMessages(types, cgid, { limit, offset, reverse });
    if (identify !== this.identify) return [];
    const wanted = category.toLowerCase();
    const found = new Map<string, FileData>();
    for (const message of messages) {
      if (message.isEmotionContent) continue;
      const file = FileData.fromMessage(message);
      const fits = !wanted || file.category === wanted;
      const key = describe(file);
      if (fits && !found.has(key) && (includeLocal || !file.isInLocal)) found.set(key, file);
    }
    return this.store([...found.values()]);
  }

  loadChatImages(
    cgid: string | null = null,
    limit = 0,
    offset = 0,
    reverse = true,
    includeLocal = false,
  ): Promise<FileData[]> {
    return this.loadChatFiles(cgid, "", limit, offset, reverse, includeLocal, "image");
  }

  /** Searches the files of all chats. Returns the best matches first. */
  async searchFiles(
    keys?: string | null,
    category = "",
    contentTypes = "file,image",
  ): Promise<FileData[]> {
    const files = await this.loadChatFiles(null, category, 0, 0, true, false, contentTypes);
    if (!keys) return files;
    return rankFiles(files, toSearchWords(keys));
  }

  searchImages(keys?: string | null): Promise<FileData[]> {
    return this.searchFiles(keys, "", "image");
  }
}

/**
 * Returns the files that match a word, the best first.
 *
 * @param words results of `toSearchWords`
 */
export const rankFiles = (files: readonly FileData[], words: readonly string[]): FileData[] =>
  files
    .map((file) => ({ file, score: file.getMatchScore(words) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ file }) => file);

export const filesStore = new FilesStore();
export default filesStore;

export const startFilesStore = (): Stop =>
  asStop(
    onInitedDatabase((identify) => filesStore.open(identify)),
    onLostDatabase(() => filesStore.savePaths()),
  );

/** A gid, a record or its fields. */
export type FileReference = string | FileSource | null | undefined;

/** Returns the shared record. Creates it if it doesn't exist. */
export function getFileData(reference: FileReference): FileData | null {
  if (typeof reference === "string") return reference ? filesStore.getFile(reference) : null;
  if (typeof reference !== "object" || reference === null) return null;
  if (reference instanceof FileData && filesStore.getFile(reference.gid) === reference) {
    return reference;
  }
  return filesStore.store(reference).at(0) ?? null;
}

/** Returns the path of a file that was sent peer-to-peer, by the transfer's id. */
export async function getP2pFilePath(id: string): Promise<string | undefined> {
  const path = await getCommonDataItem(P2P_FILE_PATH, id);
  return typeof path === "string" ? path : undefined;
}

export const setP2pFilePath = (id: string, path: string): Promise<void> =>
  putCommonDataItem(P2P_FILE_PATH, id, path);

/** For the developer console. */
Object.assign(globalThis, { $filesStore: filesStore });
