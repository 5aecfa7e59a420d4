import { createRef, type MouseEvent } from "react";
import AdvancedImageViewer, { type ImageViewerHandle } from "@/components/advanced-image-viewer";
import type { LayerCallback } from "@/components/display";
import { displayHide } from "@/components/display";
import { type ModalOptions, showModal } from "@/components/modal";
import { PICTURE_LAYER } from "@/components/picture-layer";
import fuid from "@/utils/fuid";

/** Arrow keys for zooming, which also work for rotated pictures. */
export function zoomByKey(viewer: ImageViewerHandle | null, { key }: KeyboardEvent): void {
  if (key === "ArrowUp") viewer?.zoomIn();
  else if (key === "ArrowDown") viewer?.zoomOut();
}

/** Shows a picture in a dialog that fills the window. A click or Escape closes it. */
export function showImageViewer(
  src: string,
  options: ModalOptions = {},
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> {
  const id = fuid();
  const close = () => displayHide(id);
  const viewer = createRef<ImageViewerHandle>();
  const closeBesidePicture = ({ target }: MouseEvent): void => {
    // The viewer handles clicks on the picture itself, because they can be part of a drag or double
    // click.
    if (target instanceof Element && !target.closest("img, a, button")) close();
  };
  return showModal(
    {
      closeButton: true,
      actions: false,
      className: PICTURE_LAYER,
      onClick: closeBesidePicture,
      content: (
        <AdvancedImageViewer
          ref={viewer}
          src={src}
          onRequestClose={close}
          onKeyDown={(event) => zoomByKey(viewer.current, event)}
        />
      ),
      ...options,
      id,
    },
    callback,
  );
}

const ImageViewer = { show: showImageViewer };
export default ImageViewer;
