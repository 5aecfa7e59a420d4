/**
 * Converts untrusted SVG pictures to bitmaps. Some of them take minutes to draw, so this happens in
 * a sandboxed frame, which has its own process.
 */
import { delay } from "./delay";
import { blobToDataURI } from "./file-helper";

/** The browser ignores white space in addresses and decodes paths, so both can hide the type. */
function isVectorAddress(address: string): boolean {
  if (!URL.canParse(address, document.baseURI)) return false;
  const { protocol, pathname } = new URL(address, document.baseURI);
  if (protocol === "data:") return /^\s*image\/svg/i.test(pathname);
  const end = pathname.slice(-20).replace(/%[2-7][\da-f]/gi, decodeURIComponent);
  return /\.svgz?$/i.test(end);
}

/** Blob addresses don't tell the type. */
export const mayBeVector = (address: string): boolean =>
  address.startsWith("blob:") || isVectorAddress(address);

export async function isVector(address: string): Promise<boolean> {
  if (!address.startsWith("blob:")) return isVectorAddress(address);
  const { headers } = await fetch(address);
  return headers.get("content-type")?.startsWith("image/svg") ?? false;
}

/** Reads a picture, including local files, which `fetch` doesn't support. */
export const readPicture = (address: string, maxLength = Number.POSITIVE_INFINITY): Promise<Blob> =>
  new Promise((resolve, reject) => {
    const request = new XMLHttpRequest();
    request.open("GET", address);
    request.responseType = "blob";
    request.onload = () => resolve(request.response);
    request.onerror = () => reject(new Error("A picture can't be read."));
    request.onprogress = ({ loaded }) => {
      if (loaded <= maxLength) return;
      reject(new Error("A picture is too large."));
      request.abort();
    };
    request.send();
  });

export interface DrawnPicture {
  readonly url: string;
  /** Scale of the bitmap. It is larger than the original for zooming. */
  readonly density: number;
}

const PATIENCE = 5000;
/** The frame's process starts slowly on a busy computer. */
const START_PATIENCE = 30_000;
/** In bytes. A server could send without end, which would fill the disk. */
const MAX_LENGTH = 50_000_000;
const MAX_KEPT = 50;

/** Runs in the frame. Responds without a picture if the SVG can't be drawn. */
async function draw({ data, ports: [port] }: MessageEvent<string>): Promise<void> {
  try {
    const picture = new Image();
    picture.src = data;
    await picture.decode();
    const { naturalWidth: width, naturalHeight: height } = picture;
    const [root] = /<svg[^>]*>/.exec(atob(data.slice(data.indexOf(",") + 1))) ?? [];
    if (root && !root.includes("viewBox")) {
      // Otherwise, a picture without a size would fill the larger canvas without being enlarged.
      picture.src = `${data}#svgView(viewBox(0,0,${width},${height});preserveAspectRatio(none))`;
      await picture.decode();
    }
    const density = Math.min(4, 4096 / Math.max(width, height));
    const canvas = new OffscreenCanvas(Math.ceil(width * density), Math.ceil(height * density));
    canvas.getContext("2d")?.drawImage(picture, 0, 0, canvas.width, canvas.height);
    const file = await canvas.convertToBlob();
    // The file itself would be empty if the frame's process ended before the browser has copied it.
    port?.postMessage({ bitmap: await file.arrayBuffer(), density });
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
  readonly bitmap?: ArrayBuffer;
  readonly density: number;
}

async function drawInFrame(source: string): Promise<DrawnPicture> {
  const frame = createFrame();
  const { port1, port2 } = new MessageChannel();
  try {
    const answer = new Promise<Answer>((resolve) => {
      port1.onmessage = ({ data }) => resolve(data);
    });
    const started = new Promise((resolve) => {
      frame.onload = resolve;
    });
    document.body.append(frame);
    await Promise.race([started, delay(START_PATIENCE)]);
    frame.contentWindow?.postMessage(source, "*", [port2]);
    const { bitmap, density = 1 } = (await Promise.race([answer, delay(PATIENCE)])) ?? {};
    if (!bitmap) throw new Error("The SVG picture is damaged or takes too long to render.");
    return { url: URL.createObjectURL(new Blob([bitmap], { type: "image/png" })), density };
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

async function readAndDraw(address: string): Promise<DrawnPicture> {
  const data = await readPicture(address, MAX_LENGTH).catch((error: unknown) => {
    // Reading can fail temporarily, for example offline.
    drawings.delete(address);
    throw error;
  });
  const source = await blobToDataURI(new Blob([data], { type: "image/svg+xml" }));
  const drawing = last.catch(() => {}).then(() => drawInFrame(source));
  last = drawing;
  return drawing;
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
  const drawing = readAndDraw(address);
  drawings.set(address, drawing);
  const [oldest = ""] = drawings.keys();
  if (drawings.size > MAX_KEPT) void forget(oldest);
  return drawing;
}

/** Loads a picture of any format into an element. SVG is converted first. */
export async function loadSafely(image: HTMLImageElement, address: string): Promise<void> {
  if (mayBeVector(address) && (await isVector(address))) {
    const { url, density } = await drawVector(address);
    image.srcset = `${url} ${density}x`;
  } else image.src = address;
}

/** Returns the address of the picture, or of its bitmap for SVG. Rejects for damaged pictures. */
export async function toBitmap(address: string): Promise<string> {
  const picture = new Image();
  await loadSafely(picture, address);
  await picture.decode();
  return picture.currentSrc;
}
