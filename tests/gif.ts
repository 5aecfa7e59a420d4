/** Returns the data URL of an empty square picture. Its file is small, but its bitmap isn't. */
export function createGif(side: number, frames = 1): string {
  const size = [side & 255, side >> 8];
  const head = [...size, ...size, 128, 0, 0, 0, 0, 0, 255, 255, 255];
  const frame = [33, 249, 4, 0, 10, 0, 0, 0, 44, 0, 0, 0, 0, 1, 0, 1, 0, 0, 2, 2, 68, 1, 0];
  const write = (bytes: readonly number[]) => String.fromCharCode(...bytes);
  return `data:image/gif;base64,${btoa(`GIF89a${write(head)}${write(frame).repeat(frames)};`)}`;
}
