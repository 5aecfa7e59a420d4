/** Shows a picture of the editor large. The gallery window registers itself here. */

type OpenPicture = (src: string, title: string) => unknown;

let opener: OpenPicture | undefined;

export function registerPictureOpener(registered: OpenPicture): void {
  opener = registered;
}

export function openPicture(src: string, title: string): void {
  opener?.(src, title);
}
