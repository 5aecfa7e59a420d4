import { displayHide, type LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import LoginQRCode from "./login-qrcode";

const ID = "login-qrcode-dialog";

/** Shows a QR code for logging in with a phone. */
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
