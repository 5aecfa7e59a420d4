/**
 * The record of a chat's file or picture. It can be a local file that is being sent, or one that
 * came with a message. The files store holds one record per file, which all views and transfers
 * share.
 */
import config from "@/config";
import type { ChatMessage } from "@/core/im/chat-message";
import { getCurrentUser, isCurrentUser } from "@/core/profile";
import { VersionSupport } from "@/core/server/feature-versions";
import platform from "@/platform";
import { createDate } from "@/utils/date-helper";
import { md5 } from "@/utils/md5";
import { type MatchRule, matchScore } from "@/utils/search-score";
import { convertBytes } from "@/utils/string-helper";
import {
  type FileCategory,
  findCategory,
  findPreviewType,
  getExtension,
  type PreviewType,
} from "./file-kinds";
import { FileNetworking } from "./file-networking";
import { convertLocalPathToUrl, dataURItoBlob } from "./file-sources";

export type MediaType = "image" | "video" | "audio";

export interface FileFields {
  readonly gid?: string | undefined;
  /** Id on the server. Undefined until the upload is finished. */
  readonly id?: number | undefined;
  readonly name?: string | undefined;
  readonly size?: number | undefined;
  /** In milliseconds. */
  readonly time?: number | undefined;
  /** MIME type, or "base64" for a picture that is embedded in its message. */
  readonly type?: string | undefined;
  /** True after the upload. */
  readonly send?: boolean | number | undefined;
  readonly senderId?: number | undefined;
  readonly cgid?: string | undefined;
  readonly messageID?: number | undefined;
  readonly messageType?: string | undefined;
  readonly hasThumb?: boolean | undefined;
  readonly thumbnailWidth?: number | undefined;
  readonly thumbnailHeight?: number | undefined;
  readonly width?: number | undefined;
  readonly height?: number | undefined;
  readonly isImage?: boolean | undefined;
  readonly mediaType?: string | undefined;
  readonly storageType?: string | undefined;
  /** Path of the local copy. Empty if the copy was deleted. */
  readonly cachePath?: string | undefined;
  readonly cacheThumbnailPath?: string | undefined;
  /** Content of a file that is sent from this computer. A text is a data URL. */
  readonly originFile?: Blob | string | undefined;
  /** Data URL of a picture that is embedded in its message. */
  readonly content?: string | undefined;
  /** Replaces the chat server's download address. */
  readonly url?: string | undefined;
  /** Whether the document is edited together on the server. */
  readonly editable?: boolean | undefined;
  readonly sendMethod?: string | undefined;
  readonly networking?: FileNetworking<FileData> | undefined;
}

/** Values from which `create` makes a record. */
export type FileSource =
  | FileData
  | Blob
  | ChatMessage
  | (FileFields & { readonly base64: string })
  | (FileFields & { readonly blob: Blob })
  | (FileFields & { readonly file: File })
  | FileFields;

export interface RemoteUrlOptions {
  /** Requests the file for viewing instead of saving. */
  readonly preview?: boolean;
  readonly isThumbnail?: boolean;
  /** Adds a signature to the address, even if the server accepts the session cookie. */
  readonly withSid?: boolean;
}

export type FileChangeListener = (file: FileData, snapshot: FileData, changes: FileFields) => void;

const isObject = (value: unknown): value is object => typeof value === "object" && value !== null;

const toText = (value: unknown): string | undefined =>
  typeof value === "string" || typeof value === "number" ? String(value) : undefined;

const toNumber = (value: unknown): number | undefined => {
  const number = typeof value === "string" && value !== "" ? Number(value) : value;
  return typeof number === "number" && Number.isFinite(number) ? number : undefined;
};

const toTime = (value: unknown): number | undefined => {
  const text = toText(value);
  return text && text !== "0" ? toNumber(createDate(text).getTime()) : undefined;
};

const keep =
  <Value>(test: (value: unknown) => value is Value) =>
  (value: unknown): Value | undefined =>
    test(value) ? value : undefined;

/** Untrusted messages contain these fields, so invalid values are removed. */
const READERS: { readonly [Name in keyof FileFields]-?: (value: unknown) => FileFields[Name] } = {
  gid: toText,
  id: toNumber,
  name: toText,
  size: toNumber,
  time: toTime,
  type: toText,
  send: keep((value) => typeof value === "boolean" || typeof value === "number"),
  senderId: toNumber,
  cgid: toText,
  messageID: toNumber,
  messageType: toText,
  hasThumb: Boolean,
  thumbnailWidth: toNumber,
  thumbnailHeight: toNumber,
  width: toNumber,
  height: toNumber,
  isImage: Boolean,
  mediaType: toText,
  storageType: toText,
  cachePath: toText,
  cacheThumbnailPath: toText,
  originFile: keep((value) => typeof value === "string" || value instanceof Blob),
  content: keep((value) => typeof value === "string"),
  url: toText,
  editable: Boolean,
  sendMethod: toText,
  networking: keep((value) => value instanceof FileNetworking),
};

function readFields(values: object): FileFields {
  const fields = Object.entries(READERS).flatMap(([name, read]) => {
    const value: unknown = Object.hasOwn(values, name) ? Reflect.get(values, name) : undefined;
    const known = value === undefined || value === null ? undefined : read(value);
    return known === undefined ? [] : [[name, known] as const];
  });
  return Object.fromEntries(fields);
}

/** Fields of a file in messages, in this order. */
const STORED = [
  "gid",
  "id",
  "name",
  "isImage",
  "senderId",
  "send",
  "height",
  "width",
  "size",
  "time",
  "type",
  "hasThumb",
  "thumbnailWidth",
  "thumbnailHeight",
  "editable",
] as const;

/** Search rules: ".pdf", ":doc", "@12" or a part of the name. */
export const MATCH_SCORE_MAP: readonly MatchRule[] = [
  { name: "name", equal: 100, include: 50 },
  { name: "category", equal: 100, prefix: ":" },
  { name: "cgid", equal: 100, prefix: "#" },
  { name: "senderId", equal: 100, prefix: "@" },
  { name: "extName", equal: 100, prefix: "." },
];

const MEDIA: ReadonlySet<string> = new Set(["image", "video", "audio"]);

const isMessage = (value: object): value is ChatMessage =>
  "entityType" in value && value.entityType === "ChatMessage";

const hasFileSystem = (): boolean => platform.has("fs.pathExists");

export class FileData {
  data: FileFields;
  /** Path that the user chose for the next download. */
  userSavePath: string | null = null;
  onChange: FileChangeListener | undefined;

  /**
   * Cached, because each address is different and views would reload the picture on each render.
   */
  private shownUrl: string | undefined;
  private shownThumbnailUrl: string | undefined;

  constructor(values: object) {
    this.data = readFields(values);
  }

  static create(value: FileSource): FileData {
    if (!isObject(value)) {
      throw new Error('Cannot create FileData, the "data" param is not an object');
    }
    if (value instanceof FileData) return value;
    if (value instanceof File) return FileData.fromFile(value);
    if (value instanceof Blob) return FileData.fromBlob(value);
    if (isMessage(value)) return FileData.fromMessage(value);
    if ("base64" in value && value.base64) {
      const { base64, ...extra } = value;
      return FileData.fromBase64(base64, extra) ?? new FileData(extra);
    }
    if ("blob" in value && value.blob) {
      const { blob, ...extra } = value;
      return FileData.fromBlob(blob, extra);
    }
    if ("file" in value && value.file) {
      const { file, ...extra } = value;
      return FileData.fromFile(file, extra);
    }
    return new FileData(value);
  }

  static fromFile(file: File, extra: FileFields = {}): FileData {
    const { size, type } = file;
    // Names from macOS can have separate accents, with which not every search finds them.
    const name = file.name.normalize();
    const about = { cachePath: file.path, name, size, send: 0, type, time: Date.now() };
    return new FileData({ originFile: file, ...about, ...extra });
  }

  static fromBlob(blob: Blob, extra: FileFields = {}): FileData {
    const { size, type } = blob;
    const about = { name: "", size, send: 0, type, time: Date.now() };
    return new FileData({ originFile: blob, ...about, ...extra });
  }

  static fromBase64(dataUrl: string, extra: FileFields = {}): FileData | null {
    if (!dataUrl) return null;
    const blob = dataURItoBlob(dataUrl);
    return FileData.fromBlob(blob, { ...extra, type: blob.type });
  }

  static fromMessage(message: ChatMessage): FileData {
    const file = new FileData(message.asFile);
    // In older versions, senders chose the copy's name, so it may belong to another file. The cache
    // checks it.
    const [name] = file.data.cachePath?.split(/[\\/]/).slice(-1) ?? [];
    if (file.id && name === file.storageName) file.data = { ...file.data, cachePath: undefined };
    return file;
  }

  /** Returns the fields that messages contain. */
  plain(): FileFields {
    const { data, networking } = this;
    const sent = data.send ?? (networking.isNetworking ? networking.loaded : undefined);
    const values: FileFields = { ...data, send: sent };
    return Object.fromEntries(
      STORED.filter((name) => values[name] !== undefined).map((name) => [name, values[name]]),
    );
  }

  change<Name extends keyof FileFields>(name: Name, value: FileFields[Name]): boolean;
  change(changes: FileFields): boolean;
  change(nameOrChanges: keyof FileFields | FileFields, value?: unknown): boolean {
    const changes =
      typeof nameOrChanges === "string" ? { [nameOrChanges]: value } : { ...nameOrChanges };
    const differing = Object.entries(changes).filter(
      ([name, changed]) => Reflect.get(this.data, name) !== changed,
    );
    return this.forceChange(Object.fromEntries(differing));
  }

  /** Notifies the listener even if the values are the same. */
  forceChange(changes: FileFields): boolean {
    if (Object.keys(changes).length === 0) return false;
    if ("cachePath" in changes) this.shownUrl = undefined;
    if ("cacheThumbnailPath" in changes) this.shownThumbnailUrl = undefined;
    this.data = { ...this.data, ...changes };
    this.onChange?.(this, new FileData(this.data), changes);
    return true;
  }

  setCachePath(path: string, isThumb = false): void {
    if (!hasFileSystem()) return;
    this.change(this.hasThumb && isThumb ? "cacheThumbnailPath" : "cachePath", path);
  }

  /** Returns whether the local copy exists. Clears its path if it doesn't. */
  async checkCachePath(isThumb = false): Promise<boolean> {
    if (!hasFileSystem()) return false;
    const name = this.hasThumb && isThumb ? "cacheThumbnailPath" : "cachePath";
    const path = this.data[name];
    if (!path) return false;
    try {
      if (await platform.call("fs.pathExists", path)) return true;
      if (this.data[name] === path) this.change(name, "");
    } catch (error) {
      console.warn("Cannot check whether a file still exists.", error);
    }
    return false;
  }

  get cachePath(): string | null {
    return hasFileSystem() ? (this.data.cachePath ?? "") : null;
  }

  get cacheThumbnailPath(): string | null {
    if (!this.hasThumb) return this.cachePath;
    return hasFileSystem() ? (this.data.cacheThumbnailPath ?? "") : null;
  }

  /** Type of the cache folder. */
  get storageType(): string {
    const { mediaType, data } = this;
    if (data.storageType) return data.storageType;
    if (mediaType === "image") return "image";
    return mediaType ? "media" : "other";
  }

  get storageName(): string {
    return `${this.gid}.${this.extName}`;
  }

  get storageThumbnailName(): string {
    return this.hasThumb ? `${this.gid}_thumb.${this.extName}` : this.storageName;
  }

  getRemoteUrl({
    preview = this.previewType !== undefined,
    isThumbnail = false,
    withSid = true,
  }: RemoteUrlOptions = {}): string | null {
    const { url, id } = this.data;
    if (url) return url;
    const user = getCurrentUser();
    if (!id || !user) return null;
    const fileName = `${isThumbnail ? "thumb_" : ""}${this.name}`;
    const query = new URLSearchParams({
      fileName,
      time: String(Math.floor((this.time ?? 0) / 1000)),
      id: String(id),
      gid: String(user.id),
    });
    if (user.serverName) query.set("ServerName", user.serverName);
    const hasCookie = user.isVersionSupport(VersionSupport.sidCookie) && !platform.isBrowser;
    if (withSid || !hasCookie) query.set("sid", md5(user.sessionID + fileName));
    if (preview) query.set("preview", "1");
    return `${user.serverUrlRoot}fileDownload?${query}`;
  }

  get remoteUrl(): string | null {
    return this.getRemoteUrl();
  }

  get thumbnailRemoteUrl(): string | null {
    return this.getRemoteUrl({ isThumbnail: this.hasThumb });
  }

  /** Address of the local content. Creates a new one on each access. */
  get originFileUrl(): string | null {
    const { originFile } = this;
    if (!originFile) return null;
    if (typeof originFile === "string") {
      // Only pictures may get a blob URL, because it has the page's origin.
      const isPicture = originFile.startsWith("data:image/");
      return isPicture ? URL.createObjectURL(dataURItoBlob(originFile)) : null;
    }
    const path = originFile instanceof File ? originFile.path : "";
    return path ? convertLocalPathToUrl(path) : URL.createObjectURL(originFile);
  }

  /** Whether a file that was sent from this computer was moved or deleted since. */
  private get hasLeftItsPlace(): boolean {
    const { originFile, data } = this;
    const place = originFile instanceof File ? originFile.path : "";
    return Boolean(place) && data.cachePath !== undefined && data.cachePath !== place;
  }

  get viewUrl(): string | null {
    if (this.shownUrl) return this.shownUrl;
    const { cachePath } = this;
    const origin = this.hasLeftItsPlace ? null : this.originFileUrl;
    const url = origin ?? (cachePath ? convertLocalPathToUrl(cachePath) : null);
    if (!url && !hasFileSystem()) return this.remoteUrl;
    this.shownUrl = url ?? undefined;
    return url;
  }

  get thumbnailViewUrl(): string | null {
    if (!this.hasThumb) return this.viewUrl;
    if (!hasFileSystem()) return this.thumbnailRemoteUrl;
    const { cacheThumbnailPath } = this;
    if (!cacheThumbnailPath) return this.originFile ? this.viewUrl : null;
    this.shownThumbnailUrl ??= convertLocalPathToUrl(cacheThumbnailPath);
    return this.shownThumbnailUrl;
  }

  /** Larger pictures are only downloaded on request. */
  get exceedAutoDownloadSize(): boolean {
    return this.size > convertBytes(config.ui["chat.image.autoDownloadSize"]);
  }

  private get isOnlyThumbnailHere(): boolean {
    return this.hasThumb && !this.cachePath;
  }

  get needAutoLoadOriginImage(): boolean {
    return this.isOnlyThumbnailHere && !this.exceedAutoDownloadSize;
  }

  get needLoadIamgeBtn(): boolean {
    return this.previewType === "image" && this.isOnlyThumbnailHere && this.exceedAutoDownloadSize;
  }

  get extName(): string {
    return getExtension(this.name);
  }

  get category(): FileCategory {
    return findCategory(this.extName);
  }

  get previewType(): PreviewType | undefined {
    const { mediaType, messageType } = this.data;
    const isPicture = mediaType === "image" || messageType === "image";
    return isPicture ? "image" : findPreviewType(this.extName);
  }

  get mediaType(): MediaType | "" {
    const type = this.data.mediaType || this.previewType || "";
    return MEDIA.has(type) ? (type as MediaType) : "";
  }

  get isMedia(): boolean {
    return this.mediaType !== "";
  }

  get mediaWidth(): number {
    return this.data.width ?? 0;
  }

  get mediaHeight(): number {
    return this.data.height ?? 0;
  }

  get mediaInfo(): { type: MediaType; width: number; height: number } | null {
    const { mediaType: type, mediaWidth: width, mediaHeight: height } = this;
    return type ? { type, width, height } : null;
  }

  get mimeType(): string {
    return this.data.type ?? "";
  }

  /** Whether the picture is embedded in its message. */
  get isBase64(): boolean {
    return this.data.type === "base64";
  }

  get gid(): string {
    return this.data.gid ?? "";
  }

  get id(): number | undefined {
    return this.data.id;
  }

  get name(): string {
    return this.data.name ?? "";
  }

  get size(): number {
    return this.data.size ?? 0;
  }

  get time(): number | undefined {
    return this.data.time;
  }

  get senderId(): number | undefined {
    return this.data.senderId;
  }

  get cgid(): string {
    return this.data.cgid ?? "";
  }

  get messageID(): number | undefined {
    return this.data.messageID;
  }

  get messageType(): string | undefined {
    return this.data.messageType;
  }

  get hasThumb(): boolean {
    return this.data.hasThumb ?? false;
  }

  get thumbnailWidth(): number | undefined {
    return this.data.thumbnailWidth;
  }

  get thumbnailHeight(): number | undefined {
    return this.data.thumbnailHeight;
  }

  get originFile(): Blob | string | undefined {
    return this.data.originFile;
  }

  get originFileType(): "file" | "blob" | "base64" | "" {
    const { originFile } = this;
    if (!originFile) return "";
    if (typeof originFile === "string") return "base64";
    return originFile instanceof File ? "file" : "blob";
  }

  get editable(): boolean {
    return this.data.editable ?? false;
  }

  set editable(editable: boolean) {
    this.change("editable", Boolean(editable));
  }

  /** Name of the function that sent the file, for sending it again. */
  get sendMethod(): string | undefined {
    return this.data.sendMethod;
  }

  set sendMethod(name: string | undefined) {
    this.change("sendMethod", name);
  }

  get send(): boolean | number | undefined {
    return this.data.send;
  }

  get networking(): FileNetworking<FileData> {
    if (!this.data.networking) this.data = { ...this.data, networking: new FileNetworking(this) };
    return this.data.networking as FileNetworking<FileData>;
  }

  /** Whether the upload is complete. */
  get isOK(): boolean {
    return this.send === true;
  }

  get isInLocal(): boolean {
    return !this.id && !this.messageID;
  }

  get isInRemote(): boolean {
    return Boolean(this.id);
  }

  get isSendByMe(): boolean {
    return this.senderId !== undefined && isCurrentUser(this.senderId);
  }

  /** @param words in lower case */
  getMatchScore(words: string | readonly string[]): number {
    return matchScore(MATCH_SCORE_MAP, this, words);
  }
}
