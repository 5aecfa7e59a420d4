import { displayHide, type LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import type { Extension } from "@/exts/base-extension";
import ExtensionDetail from "./extension-detail";

const DIALOG = "app-ext-detail-dialog";

export const showExtensionDetailDialog = (
  extension: Extension,
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> =>
  showModal(
    {
      id: DIALOG,
      className: DIALOG,
      actions: false,
      animation: "enter-from-bottom fade",
      content: <ExtensionDetail extension={extension} onRequestClose={() => displayHide(DIALOG)} />,
    },
    callback,
  );

export default { show: showExtensionDetailDialog };
