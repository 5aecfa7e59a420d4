import { displayHide, type LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import LoginQRCode from "./login-qrcode";

const ID = "login-qrcode-dialog";

/** Shows people a code with which they log in on their phone. */
export const showLoginQRCode = (callback?: LayerCallback | null): ReturnType<typeof showModal> =>
  showModal(
    {
      id: ID,
      closeButton: false,
      actions: false,
      content: <LoginQRCode onRequestClose={() => displayHide(ID)} />,
    },
    callback,
  );

export default { show: showLoginQRCode };
