/** The size of a media holder, known before the first byte of the media is there. */

export interface MediaBoxProps {
  /** The media's own size in pixels. */
  readonly width?: number | undefined;
  readonly height?: number | undefined;
  /** The box to take while only a thumbnail is shown. */
  readonly thumbnailWidth?: number | undefined;
  readonly thumbnailHeight?: number | undefined;
  readonly maxWidth: number;
  readonly maxHeight: number;
}

export interface MediaBox {
  readonly width?: number;
  readonly maxWidth: number | "100%";
  readonly maxHeight: number;
}

function fitMedia(width: number, height: number, maxWidth: number, maxHeight: number): MediaBox {
  let fitted = { width, height };
  if (height > maxHeight) {
    fitted = { width: Math.floor((maxHeight * width) / height), height: maxHeight };
  }
  if (fitted.width > maxWidth) {
    fitted = { width: maxWidth, height: Math.floor((maxWidth * fitted.height) / fitted.width) };
  }
  return { width: fitted.width, maxWidth: "100%", maxHeight: fitted.height };
}

export function fitMediaBox(props: MediaBoxProps): MediaBox {
  const { width, height, thumbnailWidth, thumbnailHeight, maxWidth, maxHeight } = props;
  if (thumbnailWidth && thumbnailHeight) {
    return { width: thumbnailWidth, maxWidth: "100%", maxHeight: thumbnailHeight };
  }
  if (width && height) return fitMedia(width, height, maxWidth, maxHeight);
  return { maxWidth, maxHeight };
}

/**
 * The height of the spacer that gives a holder its height: in pixels, or in parts of the width that
 * the holder really has. Null when the media's size isn't known.
 */
export function mediaSpacerHeight(props: MediaBoxProps): number | `${number}%` | null {
  const { width, height, maxWidth, maxHeight } = props;
  if (!width || !height) return null;
  if (height > maxHeight && width / height < maxHeight / maxWidth) return maxHeight;
  return `${(height / width) * 100}%`;
}
