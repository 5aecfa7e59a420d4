import { displayHide, type LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import UpdateGuide from "./update-guide";

const ID = "app-update-guide-dialog";

export const showUpdateGuideDialog = (
  callback?: LayerCallback | null,
): ReturnType<typeof showModal> =>
  showModal(
    {
      id: ID,
      closeButton: false,
      actions: false,
      enableBackdropClick: false,
      content: <UpdateGuide onRequestClose={() => displayHide(ID)} />,
    },
    callback,
  );

export default { show: showUpdateGuideDialog };
