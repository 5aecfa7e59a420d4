/** Formats that support animations, by their first bytes. Browsers detect them the same way. */
const ANIMATED_FORMATS: readonly (readonly [start: RegExp, type: string])[] = [
  [/^\x89PNG/, "image/png"],
  [/^GIF8/, "image/gif"],
  [/^RIFF.{4}WEBP/s, "image/webp"],
  [/^.{4}ftypavi/s, "image/avif"],
];

export async function isAnimated(picture: Blob): Promise<boolean> {
  const start = String.fromCharCode(...new Uint8Array(await picture.slice(0, 12).arrayBuffer()));
  const [, type] = ANIMATED_FORMATS.find(([format]) => format.test(start)) ?? [];
  if (!type) return false;
  const decoder = new ImageDecoder({ type, data: picture.stream() });
  try {
    await decoder.completed;
    return Number(decoder.tracks.selectedTrack?.frameCount) > 1;
  } finally {
    decoder.close();
  }
}
