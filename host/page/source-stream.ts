/**
 * Streams a screen or window by the id that the main process gave for it. Electron's pages ask for it
 * by a constraint that browsers refuse; those would let the person choose anew.
 */
import type { Frame } from "@host/x11/capture";
import { host } from "./ipc-renderer";

/** Not in the standard, but in the engine: a track made of frames, also while the page is hidden. */
declare const MediaStreamTrackGenerator: new (options: {
  kind: "video";
}) => MediaStreamTrack & { readonly writable: WritableStream<VideoFrame> };

/** The pictures of a screen come without the pointer. */
const arrow = new Path2D("M0 0v16l3.700-3.600 2.600 6.100 2.600-1.100-2.600-6H12Z");

class SourceStream {
  readonly #track = new MediaStreamTrackGenerator({ kind: "video" });
  readonly #writer = this.#track.writable.getWriter();
  readonly #canvas = new OffscreenCanvas(1, 1);
  readonly #context = this.#canvas.getContext("2d");
  #picture: VideoFrame | null = null;
  #pointer = { x: 0, y: 0 };

  constructor(private readonly id: number) {}

  get track(): MediaStreamTrack {
    return this.#track;
  }

  async run(): Promise<void> {
    try {
      while (this.#track.readyState === "live") {
        const frame = (await host.invoke("read-frame", this.id)) as Frame | null;
        if (frame) this.#take(frame);
        // Also without news: whoever joins later wants to see something.
        await this.#write();
      }
    } catch (error) {
      // The window has closed, or nobody looks on any more.
      console.info("A shared screen or window has ended:", error);
    } finally {
      this.#picture?.close();
      await this.#writer.close().catch(() => {});
      await host.invoke("close-stream", this.id);
    }
  }

  #take({ width, height, pixels, pointer }: Frame) {
    this.#pointer = pointer;
    if (!pixels) return;
    this.#picture?.close();
    const size = { codedWidth: width, codedHeight: height };
    this.#picture = new VideoFrame(new Uint8Array(pixels), {
      format: "BGRX",
      timestamp: 0,
      ...size,
    });
    if (this.#canvas.width !== width) this.#canvas.width = width;
    if (this.#canvas.height !== height) this.#canvas.height = height;
  }

  async #write() {
    const context = this.#context;
    if (!context || !this.#picture) return;
    context.resetTransform();
    context.drawImage(this.#picture, 0, 0);
    context.translate(this.#pointer.x, this.#pointer.y);
    context.fillStyle = "#000";
    context.strokeStyle = "#fff";
    context.fill(arrow);
    context.stroke(arrow);
    const timestamp = Math.round(performance.now() * 1000);
    await this.#writer.write(new VideoFrame(this.#canvas, { timestamp }));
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
