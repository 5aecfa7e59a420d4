/** Captures monitors and windows as PNG files or as a stream of frames. */
import { promisify } from "node:util";
import { deflate } from "node:zlib";
import { type Bitmap, fitInto, type Size, shrink } from "@host/image/bitmap";
import { encodeLargePng } from "@host/image/png";
import { readNumbers, type XConnection } from "./connection";
import type { Area } from "./displays";

export interface WindowPicture {
  id: number;
  title: string;
  /** Null when no size was requested or the window has closed. */
  picture: Uint8Array | null;
  icon: Uint8Array | null;
}

/** An area of the desktop, or a window id. */
export type StreamSource = Area | number;

export interface Frame extends Size {
  /** The changed rows; null when only the pointer has moved. */
  change: {
    top: number;
    rows: number;
    /** Deflated BGRX, four bytes per pixel. */
    pixels: Uint8Array;
  } | null;
  pointer: { x: number; y: number };
}

interface Picture extends Size {
  pixels: Buffer;
  pointer: Frame["pointer"];
}

interface Stream {
  readonly source: StreamSource;
  last: Picture | null;
  end: NodeJS.Timeout;
}

interface Composite {
  majorOpcode: number;
  Redirect: { Automatic: number };
  RedirectWindow(window: number, update: number): void;
}

const viewable = 2;
const unredirectWindow = 3;
const pixelFormat = 2;
const stripe = 128;
const iconSize = 64;
const frameInterval = 100;
/** A stream that isn't read for this long is closed, because its page is gone. */
const streamPatience = 10_000;
/** Window types that aren't listed as windows. */
const desktopParts = ["_NET_WM_WINDOW_TYPE_DOCK", "_NET_WM_WINDOW_TYPE_DESKTOP"];

/**
 * Chooses the icon closest to the wanted width. The property contains several, each preceded by its
 * width and height.
 */
function chooseIcon(numbers: number[], wanted: number): Bitmap | null {
  let best: Bitmap | null = null;
  for (let at = 0; at + 2 < numbers.length; ) {
    const [width = 0, height = 0] = numbers.slice(at, at + 2);
    const end = at + 2 + width * height;
    if (width === 0 || height === 0 || end > numbers.length) break;
    const distance = Math.abs(width - wanted);
    if (!best || distance < Math.abs(best.width - wanted))
      best = { width, height, pixels: Uint32Array.from(numbers.slice(at + 2, end)) };
    at = end;
  }
  return best;
}

const pack = promisify<Buffer, { level: number }, Buffer>(deflate);

/** Limits the data to the rows that differ from the last frame. */
export function findChangedRows(
  before: Pick<Picture, "width" | "height" | "pixels"> | null,
  { width, height, pixels }: Pick<Picture, "width" | "height" | "pixels">,
): { top: number; rows: number } {
  if (before?.width !== width || before.height !== height) return { top: 0, rows: height };
  const isSame = (row: number): boolean => {
    const [start, end] = [row * width * 4, (row + 1) * width * 4];
    return pixels.compare(before.pixels, start, end, start, end) === 0;
  };
  let top = 0;
  while (top < height && isSame(top)) top++;
  let bottom = height;
  while (bottom > top && isSame(bottom - 1)) bottom--;
  return { top, rows: bottom - top };
}

export function createCaptureOperations(x: XConnection) {
  const { client, root } = x;
  const composite = x.extension<Composite>("composite").catch(() => null);

  async function readPixels(drawable: number, area: Area): Promise<Bitmap> {
    const { width, height } = area;
    const pixels = new Uint32Array(width * height);
    const bytes = Buffer.from(pixels.buffer);
    const rows = Array.from({ length: Math.ceil(height / stripe) }, (_, index) => index * stripe);
    await Promise.all(
      rows.map(async (top) => {
        const count = Math.min(stripe, height - top);
        const place = [area.x, area.y + top, width, count];
        const image = await x.ask<{ data: Buffer }>(
          "GetImage",
          pixelFormat,
          drawable,
          ...place,
          0xffffffff,
        );
        image.data.copy(bytes, top * width * 4, 0, count * width * 4);
      }),
    );
    // The alpha byte is undefined for most windows.
    for (let index = 0; index < pixels.length; index++)
      pixels[index] = (pixels[index] ?? 0) | 0xff000000;
    return { width, height, pixels };
  }

  async function makePicture(drawable: number, area: Area, limit: Size): Promise<Uint8Array> {
    const bitmap = await readPixels(drawable, area);
    return encodeLargePng(shrink(bitmap, fitInto(bitmap, limit)));
  }

  /** The `x11` package omits the last field of this request, which makes it invalid. */
  function endRedirection({ majorOpcode, Redirect }: Composite, id: number) {
    const request = Buffer.alloc(12);
    request[0] = majorOpcode;
    request[1] = unredirectWindow;
    request.writeUInt16LE(3, 2);
    request.writeUInt32LE(id, 4);
    request[8] = Redirect.Automatic;
    client.seq_num++;
    client.pack_stream.put(request);
    client.pack_stream.submit();
  }

  /**
   * Redirecting the window (Composite extension) captures it completely, even if other windows
   * cover it.
   */
  async function captureWindow(id: number, limit: Size): Promise<Uint8Array | null> {
    const extension = await composite;
    extension?.RedirectWindow(id, extension.Redirect.Automatic);
    try {
      const { width, height } = await x.ask<Area>("GetGeometry", id);
      return await makePicture(id, { x: 0, y: 0, width, height }, limit);
    } catch {
      return null;
    } finally {
      if (extension) endRedirection(extension, id);
    }
  }

  async function readTitle(id: number): Promise<string> {
    const title = (await x.readProperty(id, "_NET_WM_NAME")).data;
    return (title.length > 0 ? title : (await x.readProperty(id, "WM_NAME")).data).toString();
  }

  async function isRealWindow(id: number): Promise<boolean> {
    const [{ mapState }, types, parts] = await Promise.all([
      x.ask<{ mapState: number }>("GetWindowAttributes", id),
      x.readNumbers(id, "_NET_WM_WINDOW_TYPE"),
      Promise.all(desktopParts.map(x.atom)),
    ]);
    return mapState === viewable && !types.some((type) => parts.includes(type));
  }

  /** Sorted from top to bottom. */
  async function listWindows(): Promise<number[]> {
    const managed = readNumbers((await x.readProperty(root, "_NET_CLIENT_LIST_STACKING")).data);
    if (managed.length > 0) return managed.reverse();
    const { children } = await x.ask<{ children: number[] }>("QueryTree", root);
    return children.reverse();
  }

  async function describeWindow(id: number, limit: Size, withIcon: boolean) {
    const [isReal, title] = await Promise.all([isRealWindow(id), readTitle(id)]);
    if (!isReal || title === "") return null;
    const icon = withIcon ? chooseIcon(await x.readNumbers(id, "_NET_WM_ICON"), iconSize) : null;
    return {
      id,
      title,
      picture: limit.width > 0 && limit.height > 0 ? await captureWindow(id, limit) : null,
      icon: icon && (await encodeLargePng(icon)),
    };
  }

  const streams = new Map<number, Stream>();
  let lastStream = 0;

  async function closeStream(id: number): Promise<void> {
    const stream = streams.get(id);
    if (!stream) return;
    streams.delete(id);
    clearTimeout(stream.end);
    const extension = await composite;
    if (extension && typeof stream.source === "number") endRedirection(extension, stream.source);
  }

  async function openStream(source: StreamSource): Promise<number> {
    const id = ++lastStream;
    const extension = await composite;
    if (typeof source === "number") extension?.RedirectWindow(source, extension.Redirect.Automatic);
    const end = setTimeout(() => closeStream(id), streamPatience);
    streams.set(id, { source, last: null, end });
    return id;
  }

  async function readStream({ source }: Stream): Promise<Picture> {
    const isWindow = typeof source === "number";
    const drawable = isWindow ? source : root;
    const area = isWindow ? { ...(await x.ask<Size>("GetGeometry", source)), x: 0, y: 0 } : source;
    const { width, height } = area;
    const [{ pixels }, { childX, childY }] = await Promise.all([
      readPixels(drawable, area),
      x.ask<{ childX: number; childY: number }>("QueryPointer", drawable),
    ]);
    const pointer = { x: childX - area.x, y: childY - area.y };
    return { width, height, pixels: Buffer.from(pixels.buffer), pointer };
  }

  /**
   * Waits for a frame that differs from the last one; returns null if nothing changes for a while.
   */
  async function readFrame(id: number): Promise<Frame | null> {
    const stream = streams.get(id);
    if (!stream) throw new Error("This stream has ended.");
    stream.end.refresh();
    for (let look = 0; look < 10; look++) {
      const { last } = stream;
      const picture = await readStream(stream);
      const { width, height, pixels, pointer } = picture;
      const { top, rows } = findChangedRows(last, picture);
      stream.last = picture;
      if (rows > 0) {
        const part = pixels.subarray(top * width * 4, (top + rows) * width * 4);
        const change = { top, rows, pixels: await pack(part, { level: 1 }) };
        return { width, height, change, pointer };
      }
      if (pointer.x !== last?.pointer.x || pointer.y !== last.pointer.y)
        return { width, height, change: null, pointer };
      await new Promise((resolve) => setTimeout(resolve, frameInterval));
    }
    return null;
  }

  return {
    openStream,
    readFrame,
    closeStream,

    captureArea: (area: Area, limit: Size): Promise<Uint8Array> => makePicture(root, area, limit),

    captureWindows: async (limit: Size, withIcons: boolean): Promise<WindowPicture[]> => {
      const windows: WindowPicture[] = [];
      for (const id of await listWindows()) {
        // The window may have closed in the meantime.
        const window = await describeWindow(id, limit, withIcons).catch(() => null);
        if (window) windows.push(window);
      }
      return windows;
    },
  };
}
