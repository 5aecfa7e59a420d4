import { crc32 } from "node:zlib";
import {
  type Attachment,
  attachmentSize,
  contentOf,
  isPicture,
  type PictureAttachment,
  thumbnailSize,
} from "@dev-server/company/attachments";
import { mix } from "@dev-server/company/seed";
import { Resvg, renderAsync } from "@resvg/resvg-js";
import { drawPicture } from "./drawing";

const OPTIONS = { font: { loadSystemFonts: false } };
const LARGEST_WITH_THUMBNAIL = 25 * 1024 * 1024;
/** Size of the length, name and checksum of a PNG chunk. */
const CHUNK_FRAME = 12;

/** Generates a file of the prepared company, or its thumbnail. */
export async function attachmentBytes(attachment: Attachment, id: number, isThumbnail: boolean) {
  if (!isPicture(attachment)) return isThumbnail ? undefined : contentOf(attachment);
  if (!isThumbnail) return fillUp(await draw(attachment, id), attachmentSize(attachment));
  const thumbnail = thumbnailSize(attachment.width, attachment.height);
  return thumbnail && draw(attachment, id, thumbnail.width);
}

async function draw({ motif, width, height }: PictureAttachment, id: number, shownWidth = width) {
  const picture = drawPicture(motif, width, height, mix(id));
  const fitTo = { mode: "width", value: shownWidth } as const;
  return (await renderAsync(picture, { ...OPTIONS, fitTo })).asPng();
}

export async function renderPng(picture: string): Promise<Buffer> {
  return (await renderAsync(picture, OPTIONS)).asPng();
}

export interface Thumbnail {
  width: number;
  height: number;
  bytes: Buffer;
}

/** Returns undefined for small pictures and for files that can't be read as a picture. */
export async function makeThumbnail(picture: Buffer): Promise<Thumbnail | undefined> {
  const type = pictureType(picture);
  if (!type || picture.length > LARGEST_WITH_THUMBNAIL) return undefined;
  const href = `data:${type};base64,${picture.toString("base64")}`;
  const image = `<image transform="rotate(${findTurn(picture)})" href="${href}"/>`;
  const svg = (frame: string) => `<svg xmlns="http://www.w3.org/2000/svg" ${frame}>${image}</svg>`;
  const box = new Resvg(svg(""), OPTIONS).getBBox();
  const thumbnail = box && thumbnailSize(box.width, box.height);
  if (!thumbnail) return undefined;
  const fitTo = { mode: "width", value: thumbnail.width } as const;
  const { x, y, width, height } = box;
  const frame = `viewBox="${x} ${y} ${width} ${height}"`;
  const drawn = await renderAsync(svg(frame), { ...OPTIONS, fitTo });
  // A picture with a valid header but broken data is drawn as nothing.
  if (drawn.pixels.every((value) => value === 0)) return undefined;
  return { ...thumbnail, bytes: drawn.asPng() };
}

const TURNS: Readonly<Record<string, number>> = { 3: 180, 6: 90, 8: 270 };

/** Phones save photos as their sensor sees them, with a note by how many degrees to turn them. */
function findTurn(picture: Buffer): number {
  // The entry of the Exif data in both byte orders.
  const entry = /(?:0112000300000001000|12010300010000000)(\d)/;
  return TURNS[entry.exec(picture.toString("hex", 0, 4096))?.[1] ?? ""] ?? 0;
}

/** Looks at the first bytes, since the type that a client sends can be wrong. */
function pictureType(bytes: Buffer): string | undefined {
  const head = bytes.subarray(0, 12).toString("latin1");
  if (head.startsWith("\x89PNG")) return "image/png";
  if (head.startsWith("\xff\xd8\xff")) return "image/jpeg";
  if (head.startsWith("GIF8")) return "image/gif";
  return head.startsWith("RIFF") && head.endsWith("WEBP") ? "image/webp" : undefined;
}

/** Pads a PNG with a chunk that viewers ignore, up to the size stated in its message. */
function fillUp(png: Buffer, size: number): Buffer {
  const missing = size - png.length - CHUNK_FRAME;
  if (missing < 0) throw new Error(`a picture of ${png.length} bytes does not fit into ${size}`);
  const end = png.length - CHUNK_FRAME;
  const body = Buffer.concat([Buffer.from("fiLl"), Buffer.alloc(missing)]);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(missing);
  const checksum = Buffer.alloc(4);
  checksum.writeUInt32BE(crc32(body));
  return Buffer.concat([png.subarray(0, end), length, body, checksum, png.subarray(end)]);
}
