import type { Lang } from "@/core/lang";
import type { MediaPreviewProps } from "./media-preview";

/** Returns the texts of a media preview. */
export const getMediaPreviewTexts = (lang: Lang) =>
  ({
    prevText: lang.string("media.prev"),
    nextText: lang.string("media.next"),
    obtainText: lang.string("common.rerequest"),
    zoomInText: lang.string("media.zoomIn"),
    zoomOutText: lang.string("media.zoomOut"),
    zoomResetText: lang.string("media.zoomReset"),
    rotate90Text: lang.string("media.rotate90"),
    saveAsText: lang.string("menu.image.saveAs"),
  }) satisfies Partial<MediaPreviewProps>;
