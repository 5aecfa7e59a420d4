import type { LayerCallback } from "@/components/display";
import { showConfirm } from "@/components/modal";
import { confirmWith } from "@/components/modal/actions";
import type { FileData } from "@/core/files/file-data";
import { lang } from "@/core/lang";
import P2pCheckbox from "@/views/files/p2p-checkbox";
import FilesToSend, { titleOfFiles } from "./files-to-send";

/**
 * Asks for confirmation before files are transferred directly between clients.
 *
 * @param isSizeLimit the files are too large for the server
 */
export const showConfirmSendFilesDialog = (
  files: readonly FileData[],
  isSizeLimit = false,
  callback?: LayerCallback | null,
): Promise<boolean> =>
  showConfirm(
    <>
      <FilesToSend files={files} />
      {isSizeLimit && (
        <>
          <p className="muted">{lang.string("file.upload.large.tip")}</p>
          <P2pCheckbox isSizeLimit />
        </>
      )}
    </>,
    { title: titleOfFiles(files), actions: confirmWith(lang.string("chat.sendbox.toolbar.send")) },
    callback,
  );

export default { show: showConfirmSendFilesDialog };
