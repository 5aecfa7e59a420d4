/** Pictures that fill the window. */
import { displayHide } from "./display";

export const PICTURE_LAYER = "layer-image-viewer dock clean";

/** For whoever leads people elsewhere. */
export function closePictures(): void {
  for (const { id } of document.getElementsByClassName(PICTURE_LAYER)) displayHide(id);
}
