import { displayHide, type LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import { lang } from "@/core/lang";
import type { Extension } from "@/exts/base-extension";
import ExtensionInstall from "./extension-install";

const DIALOG = "app-ext-install-dialog";

/** Answers a question that is replaced by the next one. */
let refuseEarlier = (): void => undefined;

/** Resolves with true if the user agrees. */
export const showExtensionInstallDialog = (
  extension: Extension,
  callback?: LayerCallback | null,
): Promise<boolean> =>
  new Promise((resolve) => {
    refuseEarlier();
    refuseEarlier = () => resolve(false);
    const close = () => displayHide(DIALOG);
    const confirm = () => {
      resolve(true);
      close();
    };
    showModal(
      {
        id: DIALOG,
        className: DIALOG,
        title: lang.format("exts.installation.title", extension.displayName),
        actions: false,
        animation: "enter-from-bottom fade",
        content: (
          <ExtensionInstall extension={extension} onConfirm={confirm} onRequestClose={close} />
        ),
        onHidden: () => resolve(false),
      },
      callback,
    );
  });

export default { showExtensionInstallDialog };
