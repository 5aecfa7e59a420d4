/**
 * Shows a picture of the editor in the gallery window, or in a dialog until that window is
 * registered.
 */
import { NodeSelection, Plugin } from "@tiptap/pm/state";

type OpenPicture = (src: string, title: string) => unknown;

let opener: OpenPicture = async (src, title) => {
  const { showMediaPreviewDialog } = await import("@/components/media-preview-dialog");
  showMediaPreviewDialog({ current: { src, title, prev: false, next: false } });
};

export function registerPictureOpener(registered: OpenPicture): void {
  opener = registered;
}

/** Opens a picture on a double click, or with the space bar when it is selected. */
export const openPictures = (): Plugin =>
  new Plugin({
    props: {
      handleDoubleClickOn(_view, _position, { type, attrs }) {
        if (type.name !== "image") return false;
        opener(attrs.src, attrs.alt);
        return true;
      },
      handleKeyDown({ state: { selection } }, { key }) {
        const isChosen = selection instanceof NodeSelection && selection.node.type.name === "image";
        if (key !== " " || !isChosen) return false;
        opener(selection.node.attrs.src, selection.node.attrs.alt);
        return true;
      },
    },
  });
