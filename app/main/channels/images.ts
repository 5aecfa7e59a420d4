import type { DesktopCapturerSource, NativeImage } from "electron";
import type { CaptureSource, ImageData } from "@/constants/channel-data";

export function toImageData(image: NativeImage): ImageData {
  if (image.isEmpty()) return { width: 0, height: 0, png: new Uint8Array() };
  return { ...image.getSize(), png: image.toPNG() };
}

/** Copies the members one by one, because Electron's own object can't be sent to a page. */
export function toCaptureSource<Thumbnail>(
  { id, name, display_id, thumbnail, appIcon }: DesktopCapturerSource,
  convert: (image: NativeImage) => Thumbnail,
): CaptureSource<Thumbnail> {
  return {
    id,
    name,
    display_id,
    thumbnail: convert(thumbnail),
    appIcon: appIcon && convert(appIcon),
  };
}
