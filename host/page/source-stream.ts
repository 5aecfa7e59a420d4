/**
 * Streams a screen or window by its capture source id. Pages request it with Electron's constraint,
 * which browsers don't support: they always ask the user to choose.
 */
import type { Frame } from "@host/x11/capture";
import { host } from "./ipc-renderer";

/**
 * Not standardised, but available in Chromium. Unlike a canvas stream it also works in hidden
 * pages.
 */
declare const MediaStreamTrackGenerator: new (options: {
  kind: "video";
}) => MediaStreamTrack & { readonly writable: WritableStream<VideoFrame> };

/** Drawn over the frames, since they don't include the pointer. */
const arrow = new Path2D("M0 0v16l3.700-3.600 2.600 6.100 2.600-1.100-2.600-6H12Z");

async function inflate(packed: Uint8Array): Promise<ArrayBuffer> {
  const stream = new Blob([new Uint8Array(packed)]).stream();
  return new Response(stream.pipeThrough(new DecompressionStream("deflate"))).arrayBuffer();
}

function createLayer(): OffscreenCanvasRenderingContext2D {
  const context = new OffscreenCanvas(1, 1).getContext("2d", { alpha: false });
  if (!context) throw new Error("This page can't draw.");
  return context;
}

class SourceStream {
  readonly #track = new MediaStreamTrackGenerator({ kind: "video" });
  readonly #writer = this.#track.writable.getWriter();
  /** The last frame without and with the pointer. */
  readonly #picture = createLayer();
  readonly #shown = createLayer();

  constructor(private readonly id: number) {}

  get track(): MediaStreamTrack {
    return this.#track;
  }

  async run(): Promise<void> {
    try {
      while (this.#track.readyState === "live") {
        const frame = (await host.invoke("read-frame", this.id)) as Frame | null;
        if (frame) await this.#draw(frame);
        // Frames are repeated without changes, so that new viewers receive a picture.
        const timestamp = Math.round(performance.now() * 1000);
        await this.#writer.write(new VideoFrame(this.#shown.canvas, { timestamp }));
      }
    } catch (error) {
      // The window has closed or the stream is no longer used.
      console.info("A shared screen or window has ended:", error);
    } finally {
      await this.#writer.close().catch(() => {});
      await host.invoke("close-stream", this.id);
    }
  }

  async #draw({ width, height, change, pointer }: Frame) {
    for (const { canvas } of [this.#picture, this.#shown]) {
      if (canvas.width !== width) canvas.width = width;
      if (canvas.height !== height) canvas.height = height;
    }
    if (change) {
      const size = { codedWidth: width, codedHeight: change.rows };
      const pixels = await inflate(change.pixels);
      const part = new VideoFrame(pixels, { format: "BGRX", timestamp: 0, ...size });
      this.#picture.drawImage(part, 0, change.top);
      part.close();
    }
    const shown = this.#shown;
    shown.resetTransform();
    shown.drawImage(this.#picture.canvas, 0, 0);
    shown.translate(pointer.x, pointer.y);
    shown.fillStyle = "#000";
    shown.strokeStyle = "#fff";
    shown.fill(arrow);
    shown.stroke(arrow);
  }
}

function readSourceId(constraints: MediaStreamConstraints | undefined): string | null {
  const wanted: unknown = Reflect.get(Object(constraints?.video), "mandatory");
  const id: unknown = Reflect.get(Object(wanted), "chromeMediaSourceId");
  return typeof id === "string" ? id : null;
}

export function streamSources(): void {
  const devices = navigator.mediaDevices;
  const getUserMedia = devices.getUserMedia.bind(devices);
  devices.getUserMedia = async (constraints) => {
    const sourceId = readSourceId(constraints);
    if (sourceId === null) return getUserMedia(constraints);
    const stream = new SourceStream((await host.invoke("open-stream", sourceId)) as number);
    stream.run().catch((error) => console.warn(error));
    return new MediaStream([stream.track]);
  };
}
