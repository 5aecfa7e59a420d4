import { lang } from "@/core/lang";
import fuid from "@/utils/fuid";
import { displayHide } from "./display";
import MediaPreview, { type MediaPreviewProps } from "./media-preview";
import { getMediaPreviewTexts } from "./media-preview-texts";
import { type ModalOptions, showModal } from "./modal";
import { PICTURE_LAYER } from "./picture-layer";

export interface MediaPreviewDialogOptions {
  mediaPreviewProps?: Partial<Omit<MediaPreviewProps, "obtainer">>;
}

/** Shows a preview in a dialog that fills the window. A click or Escape closes it. */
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
        {...getMediaPreviewTexts(lang)}
        onRequestClose={() => displayHide(id)}
        {...mediaPreviewProps}
      />
    ),
  } satisfies ModalOptions);
}
