/** Shows a picture of the editor large: in the gallery window, once that has registered itself. */

type OpenPicture = (src: string, title: string) => unknown;

let opener: OpenPicture = async (src, title) => {
  const { showMediaPreviewDialog } = await import("@/components/media-preview-dialog");
  showMediaPreviewDialog({ current: { src, title, prev: false, next: false } });
};

export function registerPictureOpener(registered: OpenPicture): void {
  opener = registered;
}

export const openPicture = (src: string, title: string): unknown => opener(src, title);
