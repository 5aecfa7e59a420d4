/*
 * Fills a window with a media preview whose items come from the obtainer in `window.galleryAPI`.
 * The preview reports each item it shows, and the copy kept in state supplies the window title and
 * the file name for saving. Pictures have a context menu for copying and saving, and Escape closes
 * the window.
 */
import { useState } from "react";
import { showContextMenu } from "@/components/context-menu";
import { usePageEvent } from "@/components/hooks/use-page-event";
import MediaPreview, { type MediaItem, type MediaPreviewProps } from "@/components/media-preview";
import { getMediaPreviewTexts } from "@/components/media-preview-texts";
import platform from "@/platform";
import { ChildWindow } from "@/views/common/child-page";
import type { GalleryAPI } from "@/views/common/media-preview-window";
import useLang from "@/views/common/use-lang";
import "./gallery.css";
import { copyPicture, savePicture } from "./picture-actions";

declare global {
  interface Window {
    readonly galleryAPI?: GalleryAPI;
  }
}

/** Viewer for pictures, videos and audio. */
export default function Gallery() {
  const [lang] = useLang();
  // Read once when the component is created, so the same obtainer is used for as long as it is
  // mounted. If there is none, the item is an empty object and the window stays without a preview.
  const [obtainer] = useState(() => window.galleryAPI?.obtainer);
  // Copy the items, because the obtainer changes them in place.
  const [item, setItem] = useState<MediaItem>(() => ({ ...obtainer?.current }));
  const title = lang.string("media.preview");
  // Shared by the context menu and the preview's own save action. The name is that of the item
  // shown last.
  const save = (src: string) => savePicture(src, item.fileName);
  const showPictureMenu: MediaPreviewProps["onContextMenu"] = (place, src) =>
    void showContextMenu(place, [
      {
        id: "copy-image",
        label: lang.string("menu.image.copy"),
        icon: "mdi-content-copy",
        click: () => copyPicture(src),
      },
      {
        id: "save-image",
        label: lang.string("menu.image.saveAs"),
        icon: "mdi-content-save-outline",
        click: () => save(src),
      },
    ]);
  usePageEvent("keydown", ({ key, target }) => {
    // In an open menu, Escape only closes the menu.
    const isInLayer = target instanceof Element && target.closest(".display-layer");
    // A target that isn't an element, such as the document, counts as outside a menu, so Escape
    // closes the window then.
    if (key === "Escape" && !isInLayer) void platform.call("ui.closeWindow");
  });
  // An item without a title leaves just the general title, without a trailing dash.
  return (
    <ChildWindow title={[title, item.title].filter(Boolean).join(" - ")}>
      {obtainer && (
        <MediaPreview
          className="dock app-gallery"
          obtainer={obtainer}
          onShow={(shown) => setItem({ ...shown })}
          title={title}
          showActions
          {...getMediaPreviewTexts(lang)}
          onContextMenu={showPictureMenu}
          handleMediaSaveAs={save}
        />
      )}
    </ChildWindow>
  );
}
