import { createHash } from "node:crypto";
import { ClipboardItem, clipboard, type NativeImage, nativeImage } from "electron";
import type { ClipboardFormats } from "@/constants/channel-data";

async function readFormat(type: "text/html" | "image/png"): Promise<Blob | null> {
  const items = await clipboard.read();
  return (await items.find((item) => item.types.includes(type))?.getType(type)) ?? null;
}

export async function readClipboardHTML(): Promise<string> {
  return (await (await readFormat("text/html"))?.text()) ?? "";
}

/** Returns an empty image when the clipboard holds none. */
export async function readClipboardImage(): Promise<NativeImage> {
  const png = await readFormat("image/png");
  return png
    ? nativeImage.createFromBuffer(Buffer.from(await png.arrayBuffer()))
    : nativeImage.createEmpty();
}

/** A hash that identifies the clipboard's image without decoding it. */
export async function readImageMark(): Promise<string> {
  const png = await readFormat("image/png");
  if (!png) return "";
  const hash = createHash("sha256");
  // Chunk by chunk, so that a starting page doesn't have to wait for its other synchronous calls.
  for await (const piece of png.stream()) hash.update(piece);
  return hash.digest("base64");
}

/** Writes all formats at once; other programs choose the one that they support. */
export function writeClipboard({ text, html, rtf }: ClipboardFormats): Promise<void> {
  const formats = {
    ...(text !== undefined && { "text/plain": text }),
    ...(html !== undefined && { "text/html": html }),
    ...(rtf !== undefined && { "text/rtf": rtf }),
  };
  return clipboard.write([new ClipboardItem(formats)]);
}

export async function writeClipboardImage(image: NativeImage): Promise<void> {
  if (image.isEmpty()) throw new Error("This is not an image.");
  const png = new Blob([new Uint8Array(image.toPNG())], { type: "image/png" });
  await clipboard.write([new ClipboardItem({ "image/png": png })]);
}
