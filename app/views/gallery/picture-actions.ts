/** What people do with the picture that they look at. */
import { showMessager } from "@/components/messager";
import { lang } from "@/core/lang";
import platform from "@/platform";

const HAS_PROTOCOL = /^[a-z][a-z\d+.-]*:/i;

/** As the platform expects it: files without the query that makes the engine read them again. */
function toPlainAddress(src: string): string {
  if (/^(?:data|blob|https?):/i.test(src)) return src;
  const address = HAS_PROTOCOL.test(src) ? src : new URL(src, document.baseURI).href;
  return address.replace(/\?.*$/, "");
}

/** The next picture can be looked at meanwhile. */
const NOTICE = { type: "success", autoHide: true, backdrop: false } as const;

async function attempt(action: () => Promise<unknown>): Promise<void> {
  try {
    await action();
  } catch (error) {
    console.error("The picture can't be used.", error);
    showMessager(lang.error(error), { type: "danger" });
  }
}

export const copyPicture = (src: string): Promise<void> =>
  attempt(async () => {
    await platform.call("clipboard.writeImageFromUrl", toPlainAddress(src));
    showMessager(lang.string("common.copied"), NOTICE);
  });

/** @param name in place of the one that the address has */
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
    showMessager(lang.format("file.fileSavedAt.format", path), {
      ...NOTICE,
      actions: [
        {
          label: lang.string("file.openFolder"),
          click: () => void platform.call("ui.showItemInFolder", path),
        },
      ],
    });
  });
