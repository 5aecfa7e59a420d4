/** Actions for the picture in the viewer. */
import { showToast } from "@/components/messager";
import { lang } from "@/core/lang";
import platform from "@/platform";

const HAS_PROTOCOL = /^[a-z][a-z\d+.-]*:/i;

/**
 * Returns the URL in the form that the platform expects. Removes the query of local files, which
 * only bypasses the browser's cache.
 */
function toPlainAddress(src: string): string {
  if (/^(?:data|blob|https?):/i.test(src)) return src;
  const address = HAS_PROTOCOL.test(src) ? src : new URL(src, document.baseURI).href;
  return address.replace(/\?.*$/, "");
}

/** The user can continue browsing while the notice is shown. */
const NOTICE = { type: "success", autoHide: true } as const;

async function attempt(action: () => Promise<unknown>): Promise<void> {
  try {
    await action();
  } catch (error) {
    console.error("The action for the picture has failed.", error);
    showToast(lang.error(error), { type: "danger" });
  }
}

export const copyPicture = (src: string): Promise<void> =>
  attempt(async () => {
    await platform.call("clipboard.writeImageFromUrl", toPlainAddress(src));
    showToast(lang.string("common.copied"), NOTICE);
  });

/** @param name file name; by default that of the URL */
export const savePicture = (src: string, name?: string): Promise<void> =>
  attempt(async () => {
    const path = await platform.call(
      "dialog.saveAsImageFromUrl",
      toPlainAddress(src),
      "",
      "",
      name,
    );
    if (!path) return;
    showToast(lang.format("file.fileSavedAt.format", path), {
      ...NOTICE,
      actions: [
        {
          label: lang.string("file.openFolder"),
          click: () => void platform.call("ui.showItemInFolder", path),
        },
      ],
    });
  });
