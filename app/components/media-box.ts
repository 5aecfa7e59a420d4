/** Calculates the size of a media holder before the media is loaded. */

export interface MediaBoxProps {
  /** Natural size of the media in pixels. */
  readonly width?: number | undefined;
  readonly height?: number | undefined;
  /** Size of the box while only the thumbnail is shown. */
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
 * Returns the height of the spacer that keeps the holder's aspect ratio: in pixels, or as a
 * percentage of its width. Null if the media's size is unknown.
 */
export function mediaSpacerHeight(props: MediaBoxProps): number | `${number}%` | null {
  const { width, height, maxWidth, maxHeight } = props;
  if (!width || !height) return null;
  if (height > maxHeight && width / height < maxHeight / maxWidth) return maxHeight;
  return `${(height / width) * 100}%`;
}
