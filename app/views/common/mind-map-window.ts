import type { MindMapWindow } from "@/core/files/files-ui";
import { type Lang, lang } from "@/core/lang";
import { openChildWindow } from "@/core/ui/open-child-window";

export interface MindMapAPI {
  readonly Lang: Lang;
  readonly mindMapInfo: MindMapWindow;
}

/** Shows a FreeMind map in a window of its own, one for each file name. */
export const openMindMapWindow = (mindMapInfo: MindMapWindow): Window | null =>
  openChildWindow({
    type: "mindmap",
    id: mindMapInfo.fileName,
    features: {
      title: `${lang.string("file.preview")} - ${mindMapInfo.fileName}`,
      minWidth: 500,
      minHeight: 300,
      overlayIcon: "file-win.png",
      vibrancy: "popover",
    },
    createAPI: (): MindMapAPI => ({ Lang: lang, mindMapInfo }),
  });
