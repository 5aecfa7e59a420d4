import fuid from "@/utils/fuid";
import { displayHide } from "./display";
import MediaPreview, { type MediaPreviewProps } from "./media-preview";
import { type ModalOptions, showModal } from "./modal";

export interface MediaPreviewDialogOptions {
  mediaPreviewProps?: Partial<Omit<MediaPreviewProps, "obtainer">>;
}

/** Opens a preview over the whole window; a click or Escape closes it. */
export function showMediaPreviewDialog(
  obtainer: MediaPreviewProps["obtainer"],
  { mediaPreviewProps }: MediaPreviewDialogOptions = {},
): ReturnType<typeof showModal> {
  const id = fuid();
  return showModal({
    id,
    closeButton: false,
    actions: false,
    className: "layer-image-viewer dock clean",
    content: (
      <MediaPreview
        className="dock"
        obtainer={obtainer}
        onRequestClose={() => displayHide(id)}
        {...mediaPreviewProps}
      />
    ),
  } satisfies ModalOptions);
}
