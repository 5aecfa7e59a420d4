import type { MindMapWindow } from "@/core/files/files-ui";
import { type Lang, lang } from "@/core/lang";
import { openChildWindow } from "@/core/ui/open-child-window";

export interface MindMapAPI {
  readonly Lang: Lang;
  readonly mindMapInfo: MindMapWindow;
}

/** Opens a window with a FreeMind map. There is one window for each file name. */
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
