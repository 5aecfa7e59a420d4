/**
 * Shows a picture of the editor in the gallery window, or in a dialog until that window is
 * registered.
 */

type OpenPicture = (src: string, title: string) => unknown;

let opener: OpenPicture = async (src, title) => {
  const { showMediaPreviewDialog } = await import("@/components/media-preview-dialog");
  showMediaPreviewDialog({ current: { src, title, prev: false, next: false } });
};

export function registerPictureOpener(registered: OpenPicture): void {
  opener = registered;
}

export const openPicture = (src: string, title: string): unknown => opener(src, title);
