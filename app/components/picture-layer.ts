/** CSS classes of picture dialogs that fill the window. */
import { displayHide } from "./display";

export const PICTURE_LAYER = "layer-image-viewer dock clean";

/** Closes all picture dialogs, for example before another view opens. */
export function closePictures(): void {
  for (const { id } of document.getElementsByClassName(PICTURE_LAYER)) displayHide(id);
}
