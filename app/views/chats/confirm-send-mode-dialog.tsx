import type { LayerCallback } from "@/components/display";
import { showConfirm } from "@/components/modal";
import { confirmWith } from "@/components/modal/actions";
import type { SendModeOptions } from "@/core/dialogs";
import type { FileData } from "@/core/files/file-data";
import { lang } from "@/core/lang";
import P2pCheckbox from "@/views/files/p2p-checkbox";
import FilesToSend, { titleOfFiles } from "./confirm-send-files-dialog/files-to-send";

/**
 * Asks for confirmation before files are sent. If a direct transfer is possible, the user can
 * choose it.
 */
export const showConfirmSendModeDialog = (
  files: readonly FileData[],
  { isMe = false, useP2p = true }: Partial<SendModeOptions> = {},
  callback?: LayerCallback | null,
): Promise<boolean> =>
  showConfirm(
    <>
      <FilesToSend files={files} />
      {!isMe && <P2pCheckbox canUseP2p={useP2p} />}
    </>,
    { title: titleOfFiles(files), actions: confirmWith(lang.string("chat.sendbox.toolbar.send")) },
    callback,
  );
