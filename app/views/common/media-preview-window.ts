import type { MediaPreviewProps } from "@/components/media-preview";
import { type Lang, lang } from "@/core/lang";
import { openChildWindow } from "@/core/ui/open-child-window";
import { md5 } from "@/utils/md5";

export interface GalleryAPI {
  readonly Lang: Lang;
  readonly obtainer: MediaPreviewProps["obtainer"];
}

export interface MediaPreviewWindowOptions {
  /** Calls with the same id share one window. */
  readonly id?: string;
}

/**
 * Opens a window for media.
 *
 * @param media a URL, or an object that provides the items one by one
 */
export function showMediaPreviewWindow(
  media: string | MediaPreviewProps["obtainer"],
  { id }: MediaPreviewWindowOptions = {},
): Window | null {
  const obtainer = typeof media === "string" ? { current: { src: media } } : media;
  return openChildWindow({
    type: "gallery",
    id: id ?? md5(obtainer.current?.src ?? ""),
    features: {
      title: lang.string("media.preview"),
      minWidth: 500,
      minHeight: 300,
      maximize: true,
      overlayIcon: "gallery-win.png",
      vibrancy: "popover",
    },
    createAPI: (): GalleryAPI => ({ Lang: lang, obtainer }),
  });
}
