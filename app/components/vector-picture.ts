/**
 * Converts untrusted SVG pictures to bitmaps. Some of them take minutes to draw, so this happens in
 * a sandboxed frame, which has its own process.
 */
import { delay } from "@/utils/delay";
import { blobToDataURI } from "@/utils/file-helper";
import { readPicture } from "./picture-data";

export interface DrawnPicture {
  readonly url: string;
  /** Scale of the bitmap. It is larger than the original for zooming. */
  readonly density: number;
}

const PATIENCE = 5000;
const MAX_KEPT = 50;

/** Runs in the frame. Responds without a picture if the SVG can't be drawn. */
async function draw({ data, ports: [port] }: MessageEvent<string>): Promise<void> {
  try {
    const picture = new Image();
    picture.src = data;
    await picture.decode();
    const { naturalWidth: width, naturalHeight: height } = picture;
    const density = Math.min(4, 4096 / Math.max(width, height));
    const canvas = new OffscreenCanvas(Math.ceil(width * density), Math.ceil(height * density));
    canvas.getContext("2d")?.drawImage(picture, 0, 0, canvas.width, canvas.height);
    port?.postMessage({ blob: await canvas.convertToBlob(), density });
  } catch {
    port?.postMessage({});
  }
}

function createFrame(): HTMLIFrameElement {
  const { nonce } = document.querySelector<HTMLMetaElement>("[property=csp-nonce]") ?? {};
  const frame = document.createElement("iframe");
  frame.sandbox.add("allow-scripts");
  frame.hidden = true;
  frame.srcdoc = `<script nonce="${nonce}">onmessage = ${draw}</script>`;
  return frame;
}

interface Answer {
  readonly blob?: Blob;
  readonly density: number;
}

async function drawInFrame(source: string): Promise<DrawnPicture> {
  const frame = createFrame();
  const { port1, port2 } = new MessageChannel();
  try {
    const answer = new Promise<Answer>((resolve) => {
      port1.onmessage = ({ data }) => resolve(data);
    });
    frame.onload = () => frame.contentWindow?.postMessage(source, "*", [port2]);
    document.body.append(frame);
    const { blob, density = 1 } = (await Promise.race([answer, delay(PATIENCE)])) ?? {};
    if (!blob) throw new Error("The SVG picture is damaged or takes too long to render.");
    return { url: URL.createObjectURL(blob), density };
  } finally {
    port1.close();
    frame.remove();
  }
}

/** Finished and running conversions, by address. */
const drawings = new Map<string, Promise<DrawnPicture>>();
/**
 * The frames share a process, so they are created one after the other. Otherwise, a single endless
 * picture would block all others.
 */
let last: Promise<unknown> = Promise.resolve();

async function drawNext(address: string, before: Promise<unknown>): Promise<DrawnPicture> {
  const data = await readPicture(address).catch((error: unknown) => {
    // Reading can fail temporarily, for example offline.
    drawings.delete(address);
    throw error;
  });
  const source = await blobToDataURI(new Blob([data], { type: "image/svg+xml" }));
  await before.catch(() => {});
  return drawInFrame(source);
}

async function forget(address: string): Promise<void> {
  const drawing = drawings.get(address);
  drawings.delete(address);
  const drawn = await drawing?.catch(() => undefined);
  if (drawn) URL.revokeObjectURL(drawn.url);
}

export function drawVector(address: string): Promise<DrawnPicture> {
  const known = drawings.get(address);
  if (known) return known;
  const drawing = drawNext(address, last);
  last = drawing;
  drawings.set(address, drawing);
  const [oldest = ""] = drawings.keys();
  if (drawings.size > MAX_KEPT) void forget(oldest);
  return drawing;
}
