interface Format {
  /** First bytes. Browsers detect the format the same way. */
  readonly start: RegExp;
  readonly type: string;
  /** Bytes with which each frame begins. */
  readonly frameStart?: string;
}

const ANIMATED_FORMATS: readonly Format[] = [
  { start: /^\x89PNG/, type: "image/png", frameStart: "fcTL" },
  { start: /^GIF8/, type: "image/gif", frameStart: "\0," },
  { start: /^RIFF.{4}WEBP/s, type: "image/webp", frameStart: "ANMF" },
  { start: /^.{4}ftypavi/s, type: "image/avif" },
];

/** The browser blocks the page for up to minutes while it reads more frames. */
const MAX_FRAMES = 5000;
/** In bytes. Shorter pictures can't have enough frames to block the page. */
export const MIN_LENGTH = 200_000;

async function findFormat(picture: Blob): Promise<Format | undefined> {
  const start = String.fromCharCode(...new Uint8Array(await picture.slice(0, 12).arrayBuffer()));
  return ANIMATED_FORMATS.find((format) => format.start.test(start));
}

/** Counts without decoding, because the browser's decoder is as slow as its pictures. */
export async function hasTooManyFrames(picture: Blob): Promise<boolean> {
  if (picture.size < MIN_LENGTH) return false;
  const { frameStart } = (await findFormat(picture)) ?? {};
  if (!frameStart) return false;
  const bytes = new Uint8Array(await picture.arrayBuffer());
  const [first, second, third, fourth] = new TextEncoder().encode(frameStart);
  let frames = 0;
  for (let at = 0; at < bytes.length && frames <= MAX_FRAMES; at++) {
    if (bytes[at] !== first || bytes[at + 1] !== second) continue;
    if (third === undefined || (bytes[at + 2] === third && bytes[at + 3] === fourth)) frames++;
  }
  return frames > MAX_FRAMES;
}

export async function isAnimated(picture: Blob): Promise<boolean> {
  const { type } = (await findFormat(picture)) ?? {};
  if (!type) return false;
  const decoder = new ImageDecoder({ type, data: picture.stream() });
  try {
    await decoder.completed;
    return Number(decoder.tracks.selectedTrack?.frameCount) > 1;
  } finally {
    decoder.close();
  }
}
