import type { StoredRow } from "@/core/db/database";
import { type FileCategory, findCategory, getExtension } from "@/core/files/file-kinds";
import { type Fields, parseJSON } from "@/core/im/chat-message/contents";
import { CONTENT_TYPES } from "@/core/im/chat-message/kinds";
import { isRecord } from "@/utils/is-record";

/** Types of the messages that can contain a file. */
export const FILE_TYPES: readonly string[] = [CONTENT_TYPES.file, CONTENT_TYPES.image];

/** The searchable properties of a file. Named as in file records, so that the same rules apply. */
export class FileEntry {
  readonly messageID: number;
  readonly cgid: string;
  readonly senderId: number;
  readonly name: string;
  readonly category: FileCategory;
  /** Whether the file was sent as a picture. */
  readonly isPicture: boolean;
  /** The same for all messages with this file, because it can have been forwarded. */
  readonly identity: unknown;

  private constructor({ id, cgid, user, contentType }: StoredRow, file: Fields) {
    this.messageID = Number(id);
    this.cgid = String(cgid);
    this.senderId = Number(user);
    this.name = typeof file.name === "string" ? file.name : "";
    this.category = findCategory(this.extName);
    this.isPicture = contentType === CONTENT_TYPES.image;
    this.identity = file.id ? `${file.id}/${this.name}` : file.gid || this.messageID;
  }

  get extName(): string {
    return getExtension(this.name);
  }

  /** Returns null if the message contains an emoji or no file, or was recalled. */
  static read(row: StoredRow): FileEntry | null {
    const { contentType, content, deleted } = row;
    if (!FILE_TYPES.includes(String(contentType)) || deleted) return null;
    const file = parseJSON(String(content));
    if (!isRecord(file)) return null;
    const isEmoji = contentType === CONTENT_TYPES.image && file.type === "emoji";
    return isEmoji ? null : new FileEntry(row, file);
  }
}
