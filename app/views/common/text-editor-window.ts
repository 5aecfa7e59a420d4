import type { TextWindow } from "@/core/files/files-ui";
import { type Lang, lang } from "@/core/lang";
import { openChildWindow } from "@/core/ui/open-child-window";
import { openUrlOfChild } from "@/core/ui/open-url-of-child";
import fuid from "@/utils/fuid";

export interface TextEditorAPI {
  readonly Lang: Lang;
  readonly textInfo: TextWindow;
  readonly openUrl: typeof openUrlOfChild;
}

/** Opens a read-only text in a window. There is one window for each id. */
export const openTextEditorWindow = (
  textInfo: TextWindow,
  { id = fuid() }: { readonly id?: string } = {},
): Window | null =>
  openChildWindow({
    type: "texteditor",
    id,
    features: {
      title: [lang.string("file.preview"), textInfo.title].filter(Boolean).join(" - "),
      minWidth: 500,
      minHeight: 300,
      maximize: true,
      overlayIcon: "texteditor-win.png",
    },
    createAPI: (): TextEditorAPI => ({ Lang: lang, textInfo, openUrl: openUrlOfChild }),
  });
