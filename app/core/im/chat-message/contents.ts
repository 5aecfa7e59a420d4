/** What messages that aren't plain text carry: pictures, files, code, emoji and cards. */
import { isNullish } from "@/utils/check-empty";

export interface CodeContent {
  readonly lang?: string;
  readonly code: string;
  readonly name?: string;
  /** More than ten lines. */
  readonly lot?: boolean;
}

export interface ObjectContent {
  readonly type?: string;
  readonly url?: string;
  readonly title?: string;
  readonly conferenceNumber?: string;
  readonly topic?: string;
  readonly [field: string]: unknown;
}

export interface EmotionContent {
  readonly type: string;
  /** The emoji's shortname. */
  readonly content: string;
}

/** A picture or a file as a message describes it. */
export interface FileDescription {
  readonly gid?: string;
  readonly id?: number | string;
  readonly name?: string;
  readonly size?: number;
  readonly time?: number;
  readonly type?: string;
  readonly send?: boolean | number;
  readonly isImage?: boolean;
  readonly width?: number;
  readonly height?: number;
  readonly hasThumb?: boolean;
  readonly thumbnailWidth?: number;
  readonly thumbnailHeight?: number;
  readonly editable?: boolean;
  readonly mediaType?: string;
  /** The picture itself, as a data address. */
  readonly content?: string;
  readonly [field: string]: unknown;
}

/** The description with what the message itself says about it. */
export interface MessageFile extends FileDescription {
  readonly gid: string;
  readonly senderId: number;
  readonly messageID: number;
  readonly cgid: string;
  readonly messageType: "file" | "image";
  /** The local source of what is being sent, or the picture's own data. */
  readonly originFile?: unknown;
  readonly cachePath?: string;
}

/** The record of a file that is being sent. */
export interface FileRecord {
  plain(): object;
  readonly originFile?: unknown;
}

export type Fields = Readonly<Record<string, unknown>>;

export const isFileRecord = (value: object): value is FileRecord =>
  "plain" in value && typeof value.plain === "function";

const SHARED = ["size", "send", "type", "id", "time", "gid"] as const;
const OF_IMAGES = ["error", "content", "hasThumb", "thumbnailWidth", "thumbnailHeight"] as const;

const pick = (value: Fields, names: readonly string[]): Fields =>
  Object.fromEntries(
    names.filter((name) => value[name] !== undefined).map((name) => [name, value[name]]),
  );

const isImageType = (type: unknown): boolean => String(type ?? "").startsWith("image");

const sizeOf = ({ width, height }: Fields): Fields => ({ width, height, mediaType: "image" });

/** What is sent of a picture; never where it lies on this machine. */
export function describeImage(value: object): FileDescription {
  if (isFileRecord(value)) return withoutPath(value.plain());
  const fields: Fields = { ...value };
  const isImage = isImageType(fields.type) || fields.type === "base64";
  return {
    name: String(fields.name || fields.title || ""),
    ...pick(fields, [...SHARED, ...OF_IMAGES]),
    isImage,
    ...(isImage && sizeOf(fields)),
  };
}

export function describeFile(value: object): FileDescription {
  if (isFileRecord(value)) return withoutPath(value.plain());
  const fields: Fields = { ...value };
  const isImage = isImageType(fields.type);
  return {
    name: String(fields.name || fields.title || ""),
    ...pick(fields, [...SHARED, "content", "loaded"]),
    ...(fields.editable ? { editable: true } : {}),
    isImage,
    ...(isImage && sizeOf(fields)),
  };
}

export function withoutPath(value: object): Fields {
  const { path: _, ...fields }: Fields = { ...value };
  return fields;
}

/** A sender who said these could have any file here opened, or any address asked. */
const OF_THIS_MACHINE: ReadonlySet<string> = new Set([
  "path",
  "cachePath",
  "cacheThumbnailPath",
  "originFile",
  "url",
  "storageType",
]);

/** Whoever shows or opens a file relies on these. */
const TEXTS: ReadonlySet<string> = new Set(["name", "type", "content"]);

/** What others may say of a file that they have sent. */
export const readDescription = (content: Fields): FileDescription =>
  Object.fromEntries(
    Object.entries(content).filter(
      ([name, value]) =>
        !OF_THIS_MACHINE.has(name) && (!TEXTS.has(name) || typeof value === "string"),
    ),
  );

/** A text as JSON; nothing when it is none. */
export function parseJSON(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const LONG_CODE_LINES = 10;

/** Others wrote it: a name that is no text could not be drawn. */
export function toCode({ lang, name, ...value }: Fields): CodeContent {
  const code = isNullish(value.code) ? "" : String(value.code);
  return {
    ...value,
    ...(typeof lang === "string" && { lang }),
    ...(typeof name === "string" && { name }),
    code,
    lot: code.split("\n").length > LONG_CODE_LINES,
  };
}

/** The words by which a message is found that has no text of its own. */
export function searchKeysOf(contentType: string, content: Fields): string {
  const text = (name: string): string => (isNullish(content[name]) ? "" : String(content[name]));
  if (contentType === "file") return text("name");
  if (contentType === "code") return `${text("name")} ${text("code")}`;
  return contentType === "object" ? `[url] ${text("url")}` : "";
}
