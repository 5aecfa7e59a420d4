/** Content of messages that aren't plain text: pictures, files, code, emoji and cards. */
import { isNullish } from "@/utils/check-empty";
import { limitName } from "@/utils/string-helper";
import { type ByContentType, findByContentType } from "./kinds";

export interface CodeContent {
  readonly lang?: string;
  readonly code: string;
  readonly name?: string;
  /** The code has more than ten lines. */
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
  /** Shortname of the emoji. */
  readonly content: string;
}

/** Description of a picture or file in a message. */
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
  /** The picture as a data URL. */
  readonly content?: string;
  readonly [field: string]: unknown;
}

/** Description with additional data of the message. */
export interface MessageFile extends FileDescription {
  readonly gid: string;
  readonly senderId: number;
  readonly messageID: number;
  readonly cgid: string;
  readonly messageType: "file" | "image";
  /** The local file that is being sent, or the embedded picture. */
  readonly originFile?: unknown;
  readonly cachePath?: string;
}

/** Record of a file that is being sent. */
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

/** Returns the fields of a picture that are sent to others. Excludes its local path. */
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

/**
 * Fields that only this client may set. Otherwise a sender could have any local file opened or any
 * address requested.
 */
const OF_THIS_MACHINE: ReadonlySet<string> = new Set([
  "path",
  "cachePath",
  "cacheThumbnailPath",
  "originFile",
  "url",
  "storageType",
]);

/** Fields that must be texts, because code that displays or opens files relies on it. */
const TEXTS: ReadonlySet<string> = new Set(["name", "type", "content"]);

/**
 * Returns the fields that are accepted in file descriptions from other members. Objects aren't,
 * because those with a field "toString" can't be converted to texts.
 */
export function readDescription(content: Fields): FileDescription {
  const fields = Object.entries(content).filter(
    ([name, value]) =>
      !OF_THIS_MACHINE.has(name) &&
      (value === null || typeof value !== "object") &&
      (!TEXTS.has(name) || typeof value === "string"),
  );
  const { name, ...others }: FileDescription = Object.fromEntries(fields);
  return { ...others, ...(name !== undefined && { name: limitName(name) }) };
}

/** Objects with such a field can't be converted to texts or numbers. */
const CONVERSIONS: ReadonlySet<string> = new Set(["toString", "valueOf"]);

/** Returns undefined if the text isn't valid JSON. */
export function parseJSON(text: string): unknown {
  try {
    return JSON.parse(text, (name, value: unknown) => (CONVERSIONS.has(name) ? undefined : value));
  } catch {
    return undefined;
  }
}

const LONG_CODE_LINES = 10;

/** Removes a name or language that isn't a text, because the content is untrusted. */
export function toCode({ lang, name, ...value }: Fields): CodeContent {
  const code = isNullish(value.code) ? "" : String(value.code);
  return {
    ...value,
    ...(typeof lang === "string" && { lang }),
    ...(typeof name === "string" && { name: limitName(name) }),
    code,
    lot: code.split("\n").length > LONG_CODE_LINES,
  };
}

const toText = (value: unknown): string => (isNullish(value) ? "" : String(value));

/**
 * Keywords by which the search finds a message. Null for texts, which are searched as they are, and
 * for pictures and emoji.
 */
const KEYWORDS: ByContentType<((content: Fields) => string) | null> = {
  text: null,
  plain: null,
  emotion: null,
  image: null,
  file: ({ name }) => toText(name),
  code: ({ name, code }) => `${toText(name)} ${toText(code)}`,
  object: ({ url }) => `[url] ${toText(url)}`,
};

/** @param readContent only called for types that have keywords */
export const searchKeysOf = (contentType: string, readContent: () => Fields): string =>
  findByContentType(KEYWORDS, contentType)?.(readContent()) ?? "";
