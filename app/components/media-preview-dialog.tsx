import { lang } from "@/core/lang";
import fuid from "@/utils/fuid";
import { displayHide } from "./display";
import MediaPreview, { type MediaPreviewProps } from "./media-preview";
import { type ModalOptions, showModal } from "./modal";
import { PICTURE_LAYER } from "./picture-layer";

export interface MediaPreviewDialogOptions {
  mediaPreviewProps?: Partial<Omit<MediaPreviewProps, "obtainer">>;
}

const readTexts = () => ({
  prevText: lang.string("media.prev"),
  nextText: lang.string("media.next"),
  obtainText: lang.string("common.rerequest"),
  zoomInText: lang.string("media.zoomIn"),
  zoomOutText: lang.string("media.zoomOut"),
  zoomResetText: lang.string("media.zoomReset"),
  rotate90Text: lang.string("media.rotate90"),
  saveAsText: lang.string("menu.image.saveAs"),
});

/** Opens a preview over the whole window; a click or Escape closes it. */
export function showMediaPreviewDialog(
  obtainer: MediaPreviewProps["obtainer"],
  { mediaPreviewProps }: MediaPreviewDialogOptions = {},
): ReturnType<typeof showModal> {
  const id = fuid();
  return showModal({
    id,
    actions: false,
    className: PICTURE_LAYER,
    content: (
      <MediaPreview
        className="dock"
        obtainer={obtainer}
        showActions
        {...readTexts()}
        onRequestClose={() => displayHide(id)}
        {...mediaPreviewProps}
      />
    ),
  } satisfies ModalOptions);
}
