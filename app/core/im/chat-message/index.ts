/** A message of a chat. It may not have been sent to the server yet. */
import { Entity, type RawValues } from "@/core/db/entity";
import type { Schema } from "@/core/db/schema";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { isNullish } from "@/utils/check-empty";
import { isRecord } from "@/utils/is-record";
import { createLocalID, isLocalID } from "@/utils/local-id";
import {
  createProxyHandler,
  createProxyPropertiesMap,
  type ProxyPropertiesMap,
} from "@/utils/proxy-helper";
import { limitName } from "@/utils/string-helper";
import { toNumber } from "@/utils/to-number";
import {
  type CodeContent,
  describeFile,
  describeImage,
  type EmotionContent,
  type Fields,
  type FileDescription,
  type FileRecord,
  isFileRecord,
  type MessageFile,
  type ObjectContent,
  parseJSON,
  readDescription,
  searchKeysOf,
  toCode,
  withoutPath,
} from "./contents";
import {
  BULLETIN_TYPES,
  CONTENT_TYPES,
  type ContentType,
  type MessageType,
  OBJECT_TYPES,
  TYPES,
} from "./kinds";
import {
  type Bulletin,
  type MessageFields,
  messageSchema,
  type PlainMessage,
  type ServerMessage,
} from "./message-schema";
import { sortChatMessages } from "./sort";

export type * from "./contents";
export {
  BULLETIN_TYPES,
  CONTENT_TYPES,
  type ContentType,
  OBJECT_TYPES,
  TYPES,
} from "./kinds";
export type { Bulletin, PlainMessage } from "./message-schema";

/** Time in which the sender can recall a message, in milliseconds. */
export const DELETE_MESSAGE_TIME = 120_000;
/** Maximum length of Markdown texts. Some longer ones take seconds to render. */
const LONGEST_MARKDOWN = 40_000;

/** Time in milliseconds after which sending counts as failed if the server hasn't replied. */
export const EXPIRATION_TIME = 20_000;

export const isLocalMessageID = isLocalID;

/** Cached HTML of a message. Deleted when the content changes. */
export interface RenderedMessage {
  readonly html: string;
  /** The message is too long or too large for a bubble beside others. */
  readonly isBlock: boolean;
}

const messageProperties = createProxyPropertiesMap<ChatMessage>([
  "gid",
  "id",
  "index",
  "cgid",
  { name: "user", get: ({ senderId }) => senderId },
  "date",
  "type",
  "contentType",
  "content",
  "deleted",
  { name: "data", get: ({ data }) => structuredClone(data) },
  "codeContent",
  "fileContent",
  "imageContent",
  "objectContentType",
  "objectContent",
  "isBroadcast",
]);

/** Texts to which the client itself replies. */
const COMMANDS: ReadonlyMap<string, string> = new Map([
  ["$$version", "version"],
  ["$$dataPath", "dataPath"],
]);

/** An empty list means nobody. An empty text means that there is no list. */
const toReminders = (value: unknown): ReadonlySet<number> | undefined => {
  const parts = typeof value === "string" && value !== "" ? value.split(",") : value;
  if (!Array.isArray(parts)) return undefined;
  return new Set(parts.map((part) => Math.trunc(toNumber(part))).filter((id) => id > 0));
};

export class ChatMessage extends Entity {
  static override readonly NAME: string = "ChatMessage";
  static override readonly SCHEMA: Schema = messageSchema;
  static readonly TYPES = TYPES;
  static readonly CONTENT_TYPES = CONTENT_TYPES;
  static readonly OBJECT_TYPES = OBJECT_TYPES;
  static override readonly PROXY_PROPERTIES: ProxyPropertiesMap<never> = messageProperties;
  static override readonly PROXY_HANDLER: ProxyHandler<ChatMessage> =
    createProxyHandler(messageProperties);

  declare readonly fields: MessageFields;

  /** Must be requested again. */
  expired = false;
  /** Time of the last access in milliseconds. */
  lastAccessTime = 0;
  /** Cached HTML of the text. */
  rendered: RenderedMessage | undefined;
  /** Cached summary in one line. */
  summary: string | undefined;
  /** Language and filter of both cached texts. */
  textVersion: string | undefined;
  /** The local file or picture that is being sent. */
  attachedFile: unknown;

  /** Whether the message was sent before. Sending it again must neither duplicate nor change it. */
  wasSent = false;
  /** The content was written elsewhere and is sent unchanged, for example a forwarded message. */
  isCopy = false;
  private sendFailed = false;
  private isHeld = false;
  /** Content of the user's own recalled message, for editing it again. */
  private contentBackup: string | undefined;
  private readonly reminderIds: ReadonlySet<number> | undefined;
  private parsed: { readonly content: unknown } | undefined;

  constructor(values?: RawValues | null) {
    const { contentBackup, replyTo, reminders, ...fields } = values ?? {};
    super(fields, ChatMessage.NAME);
    if (typeof contentBackup === "string") this.contentBackup = contentBackup;
    if (replyTo) this.setDataValue("replyTo", replyTo);
    this.reminderIds = toReminders(this.data.reminders) ?? toReminders(reminders);
    const { $ } = this;
    $.contentType ||= CONTENT_TYPES.plain;
    $.type ||= TYPES.normal;
    $.date ??= Date.now();
    if (!$.id) {
      $.id = createLocalID();
      $.index = $.id;
    }
    const { bulletin } = this;
    if (bulletin && isNullish($.bulletinExpiration)) {
      $.bulletinExpiration = bulletin.expiration;
    }
    if (isNullish($.keys)) $.keys = searchKeysOf(this.contentType, () => this.parseFields());
  }

  static create(value: ChatMessage | RawValues): ChatMessage {
    return createChatMessage(value);
  }

  static sort<Message extends Pick<ChatMessage, "id">>(messages: Message[]): Message[] {
    return sortChatMessages(messages);
  }

  override get schema(): Schema {
    return ChatMessage.SCHEMA;
  }

  override get proxyHandler(): ProxyHandler<ChatMessage> {
    return ChatMessage.PROXY_HANDLER;
  }

  override plain(): PlainMessage {
    const { cgid, content, contentType, data, date, deleted, gid, id, index, type } = this;
    const { keys } = this.$;
    const { unionId } = this;
    const user = this.$get("user");
    return {
      cgid,
      content,
      contentType,
      data,
      date,
      deleted,
      gid,
      id,
      index,
      type,
      keys,
      user,
      unionId,
    };
  }

  plainServer(): ServerMessage {
    const { gid, cgid, type, contentType, content, deleted } = this;
    const user = this.$get("user");
    const text = JSON.stringify(this.data);
    return {
      gid,
      cgid,
      type,
      contentType,
      content,
      user,
      data: text === "{}" ? "" : text,
      deleted,
    };
  }

  get unionId(): string {
    return `${this.cgid}@${this.index}`;
  }

  /** Gid of the chat. */
  get cgid(): string {
    return this.$get("cgid") ?? "";
  }

  set cgid(cgid: string) {
    this.$set("cgid", cgid);
  }

  /** Position in the chat, starting with 1. */
  get index(): number {
    return this.$get("index");
  }

  set index(index: number) {
    this.$set("index", index);
  }

  get senderId(): number | string {
    return this.$get("user");
  }

  isSender(id: number): boolean {
    return this.senderId === id;
  }

  get date(): number {
    return this.$get("date") ?? 0;
  }

  set date(date: number) {
    this.$set("date", date);
  }

  get sendTime(): number {
    return this.date;
  }

  get type(): MessageType {
    return this.$get("type") as MessageType;
  }

  set type(type: MessageType) {
    this.$set("type", type);
  }

  get contentType(): ContentType {
    return this.$get("contentType") as ContentType;
  }

  set contentType(type: ContentType) {
    this.$set("contentType", type);
  }

  get content(): string | undefined {
    return this.$get("content") ?? undefined;
  }

  set content(content: string | undefined) {
    this.$set("content", content);
    this.parsed = undefined;
    this.rendered = undefined;
    this.summary = undefined;
    this.contentBackup = undefined;
  }

  get deleted(): boolean {
    return this.$get("deleted");
  }

  get cacheFilePath(): string | undefined {
    return this.$get("cacheFilePath") ?? undefined;
  }

  set cacheFilePath(path: string | undefined) {
    this.$set("cacheFilePath", path);
  }

  get isInLocal(): boolean {
    return isLocalID(this.id);
  }

  get isOK(): boolean {
    return !this.isInLocal;
  }

  private get isLate(): boolean {
    return !this.isHeld && Date.now() - this.date >= EXPIRATION_TIME;
  }

  get isSending(): boolean {
    return this.isInLocal && !this.sendFailed && !this.isLate;
  }

  get isSendFailed(): boolean {
    return this.isInLocal && (this.sendFailed || this.isLate);
  }

  markSendFailed(): void {
    this.sendFailed = this.isInLocal;
  }

  /** Called for each attempt, so that the time limit starts again. */
  beginSending(): void {
    this.date = Date.now();
    this.sendFailed = false;
    this.isHeld = false;
  }

  /** Suspends the time limit while the message waits for an earlier one, such as a picture. */
  holdSending(): void {
    this.isHeld = true;
  }

  get retracted(): boolean {
    return this.deleted && !this.isInLocal;
  }

  get localDeleted(): boolean {
    return this.deleted && this.isInLocal;
  }

  markLocalDeleted(): boolean {
    if (!this.isInLocal) return false;
    this.$set("deleted", true);
    return true;
  }

  canDelete(user: Pick<User, "id" | "serverNowTime">): boolean {
    const age = user.serverNowTime - this.sendTime;
    return !this.isInLocal && this.isSender(user.id) && age <= DELETE_MESSAGE_TIME;
  }

  canReedit(userID: number): boolean {
    const isOwn = this.isSender(userID) && !this.data.deletedBy;
    const isWritten = this.isTextContent || this.isCodeContent || this.isUrlObject;
    return this.retracted && isOwn && isWritten && Boolean(this.content || this.contentBackup);
  }

  /** Returns the text for editing it again. The new message replies to the same message. */
  doReedit(): string {
    const url = this.isUrlObject ? this.objectContent?.url : undefined;
    const text = this.content || this.contentBackup || "";
    this.contentBackup = undefined;
    const { replyTo } = this;
    if (replyTo) getCurrentUser()?.config.setChatReplyTo(this.cgid, replyTo);
    return url ?? text;
  }

  setBackup(text: string | undefined): void {
    this.contentBackup = text;
    // Discard what was parsed from the empty content.
    this.parsed = undefined;
  }

  /**
   * Copies data of the previous record that only exists in memory: the path of the local file, and
   * the content before the recall.
   */
  takeOver(known: ChatMessage, currentUserID: number | undefined): void {
    const { cacheFilePath, replyTo } = known;
    if (cacheFilePath && !this.cacheFilePath) this.$.cacheFilePath = cacheFilePath;
    if (!this.retracted || this.senderId !== currentUserID) return;
    this.setBackup(known.content || known.contentBackup);
    if (replyTo && !this.replyTo) this.replyTo = replyTo;
  }

  get data(): Fields {
    return this.$get("data") ?? {};
  }

  getDataValue(key: string, fallback?: unknown): unknown {
    return this.data[key] ?? fallback;
  }

  setDataValue(key: string, value: unknown): void;
  setDataValue(values: Fields): void;
  setDataValue(keyOrValues: string | Fields, value?: unknown): void {
    const values = typeof keyOrValues === "string" ? { [keyOrValues]: value } : keyOrValues;
    this.$set("data", { ...this.data, ...values });
  }

  /** Id of the message that this one replies to. */
  get replyTo(): number | undefined {
    return toNumber(this.data.replyTo) || undefined;
  }

  set replyTo(id: number | undefined) {
    this.setDataValue("replyTo", id);
  }

  /** Members whom the message concerns. Undefined means everybody. */
  get reminders(): ReadonlySet<number> | undefined {
    return this.reminderIds;
  }

  isReminder(id: number): boolean {
    return this.reminderIds?.has(id) ?? true;
  }

  get isTextContent(): boolean {
    return this.isMarkdownTextContent || this.isPlainTextContent;
  }

  get isMarkdownTextContent(): boolean {
    return this.contentType === CONTENT_TYPES.text;
  }

  get isPlainTextContent(): boolean {
    return this.contentType === CONTENT_TYPES.plain;
  }

  /** Whether the text is shown without formatting. */
  get isShownAsWritten(): boolean {
    if ((this.content?.length ?? 0) > LONGEST_MARKDOWN) return true;
    return this.isPlainTextContent && !this.isBroadcast;
  }

  get isFileContent(): boolean {
    return this.contentType === CONTENT_TYPES.file;
  }

  get isImageContent(): boolean {
    return this.contentType === CONTENT_TYPES.image;
  }

  get isCodeContent(): boolean {
    return this.contentType === CONTENT_TYPES.code;
  }

  get isObjectContent(): boolean {
    return this.contentType === CONTENT_TYPES.object;
  }

  get isEmotionContent(): boolean {
    if (this.contentType === CONTENT_TYPES.emotion) return true;
    return this.isImageContent && this.parseFields().type === "emoji";
  }

  get isUrlObject(): boolean {
    return this.objectContentType === OBJECT_TYPES.url;
  }

  get objectContentType(): string | null {
    const type = this.objectContent?.type;
    return type === undefined ? null : String(type);
  }

  get isBroadcast(): boolean {
    return this.type === TYPES.broadcast;
  }

  get isBulletin(): boolean {
    return this.type === TYPES.bulletin;
  }

  get isNotification(): boolean {
    return false;
  }

  get isBlockContent(): boolean {
    return this.rendered?.isBlock ?? false;
  }

  /** Returns the content as parsed JSON, or the fallback if there is no content. */
  parseContent(fallback: unknown = {}): unknown {
    if (!this.parsed) {
      const text = this.content || this.contentBackup;
      const content = text ? parseJSON(text) : undefined;
      if (text && content === undefined) {
        console.warn("Cannot parse content data for chat message", this.id);
      }
      this.parsed = { content: text && content !== undefined ? content || text : undefined };
    }
    return this.parsed.content ?? fallback;
  }

  private parseFields(fallback: Fields = {}): Fields {
    const content = this.parseContent(fallback);
    return isRecord(content) ? content : fallback;
  }

  get codeContent(): CodeContent | null {
    return this.isCodeContent ? toCode(this.parseFields()) : null;
  }

  get objectContent(): ObjectContent | null {
    return this.isObjectContent ? withoutPath(this.parseFields()) : null;
  }

  get emotionContent(): EmotionContent | null {
    if (!this.isEmotionContent) return null;
    const { type, content } = this.parseFields();
    return { type: String(type ?? "emoji"), content: limitName(String(content ?? "")) };
  }

  get imageContent(): MessageFile | null {
    return this.isImageContent ? this.describe("image", this.parseFields()) : null;
  }

  set imageContent(value: FileDescription | FileRecord) {
    this.contentType = CONTENT_TYPES.image;
    this.attach(value, describeImage(value));
  }

  get fileContent(): MessageFile | null {
    return this.isFileContent ? this.describe("file", this.parseFields({ name: "" })) : null;
  }

  set fileContent(value: FileDescription | FileRecord) {
    this.contentType = CONTENT_TYPES.file;
    this.attach(value, describeFile(value));
  }

  updateImageContent(changes: FileDescription): void {
    this.imageContent = { ...this.parseFields(), ...changes };
  }

  updateFileContent(changes: FileDescription): void {
    this.fileContent = { ...this.parseFields(), ...changes };
  }

  /** Describes the content as a file. Code messages are listed among files, too. */
  get asFile(): MessageFile {
    const file = this.fileContent ?? this.imageContent;
    if (file) return file;
    const { gid: _gid, id: _id, ...fields } = this.parseFields({ name: "" });
    return { time: this.sendTime, ...this.describe("file", fields) };
  }

  private attach(value: object, description: FileDescription): void {
    this.content = JSON.stringify(description);
    if (isFileRecord(value) && value.originFile) this.attachedFile = value.originFile;
    if (this.isFileContent) this.$.keys = searchKeysOf(CONTENT_TYPES.file, () => description);
  }

  private describe(messageType: "file" | "image", parsed: Fields): MessageFile {
    const fields = readDescription(parsed);
    const { cacheFilePath, attachedFile, cgid, id: messageID } = this;
    const isEmbedded = fields.type === "base64";
    const originFile = isEmbedded ? fields.content : attachedFile;
    const gid = fields.gid ? String(fields.gid) : `file-${fields.id || this.gid}`;
    return {
      ...fields,
      gid,
      senderId: Number(this.senderId) || 0,
      messageID,
      cgid,
      messageType,
      ...(originFile ? { originFile } : {}),
      ...(cacheFilePath && { cachePath: cacheFilePath }),
    };
  }

  canPin(): boolean {
    return !this.isBroadcast && (this.isTextContent || this.isImageContent || this.isFileContent);
  }

  /** Returns the command if the text is one to which the client itself replies. */
  getCommand(): { readonly action: string } | null {
    const action = this.isTextContent ? COMMANDS.get(this.content?.trim() ?? "") : undefined;
    return action ? { action } : null;
  }

  get bulletin(): Bulletin | null {
    if (!this.isBulletin) return null;
    const { expiration, type } = this.data;
    return {
      id: this.id,
      expiration: this.deleted ? 0 : toNumber(expiration),
      type: type === BULLETIN_TYPES.notice ? BULLETIN_TYPES.notice : BULLETIN_TYPES.bulletin,
    };
  }
}

export const createChatMessage = (value: ChatMessage | RawValues): ChatMessage =>
  value instanceof ChatMessage ? value : new ChatMessage(value);

/** For the developer console. */
Object.assign(globalThis, { $ChatMessage: ChatMessage });
