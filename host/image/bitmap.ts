/** A decoded picture with one ARGB number per pixel. */
export interface Bitmap {
  width: number;
  height: number;
  pixels: Uint32Array;
}

export interface Size {
  width: number;
  height: number;
}

/** Scales a size down to a limit and keeps the aspect ratio. */
export function fitInto({ width, height }: Size, limit: Size): Size {
  const scale = Math.min(1, limit.width / width, limit.height / height);
  return {
    width: Math.max(1, Math.round(width * scale)),
    height: Math.max(1, Math.round(height * scale)),
  };
}

/** Scales a picture down by averaging the pixels. */
export function shrink(bitmap: Bitmap, size: Size): Bitmap {
  const { width, height, pixels } = bitmap;
  if (size.width >= width && size.height >= height) return bitmap;
  const shrunk = new Uint32Array(size.width * size.height);
  const columns = Array.from({ length: size.width + 1 }, (_, index) =>
    Math.floor((index * width) / size.width),
  );
  for (let row = 0; row < size.height; row++) {
    const top = Math.floor((row * height) / size.height);
    const bottom = Math.max(top + 1, Math.floor(((row + 1) * height) / size.height));
    for (let column = 0; column < size.width; column++) {
      const left = columns[column] ?? 0;
      const right = Math.max(left + 1, columns[column + 1] ?? 0);
      let alpha = 0;
      let red = 0;
      let green = 0;
      let blue = 0;
      for (let y = top; y < bottom; y++) {
        for (let at = y * width + left, end = y * width + right; at < end; at++) {
          const pixel = pixels[at] ?? 0;
          const weight = pixel >>> 24;
          alpha += weight;
          red += ((pixel >>> 16) & 255) * weight;
          green += ((pixel >>> 8) & 255) * weight;
          blue += (pixel & 255) * weight;
        }
      }
      const count = (bottom - top) * (right - left);
      const weight = alpha || 1;
      shrunk[row * size.width + column] =
        ((Math.round(alpha / count) << 24) |
          (Math.round(red / weight) << 16) |
          (Math.round(green / weight) << 8) |
          Math.round(blue / weight)) >>>
        0;
    }
  }
  return { ...size, pixels: shrunk };
}
