/** Takes screenshots and inserts them into a chat's send box. */
import { type MessagerOptions, showToast } from "@/components/messager";
import { getActiveChatGid, setActiveChat } from "@/core/im/chat-active-state";
import { sendContentToChat } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import platform from "@/platform";
import { base64ToFile } from "@/utils/file-helper";

export const canCaptureScreen = (): boolean => platform.has("screenshot");

/** macOS requires a permission for each application. */
const mayCapture = async (): Promise<boolean> =>
  !platform.env.isOSX ||
  !platform.has("displayMedia.isGrantedScreenAccess") ||
  (await platform.call("displayMedia.isGrantedScreenAccess", "screen"));

function explainPermission(skipCheck: () => unknown): void {
  const actions: MessagerOptions["actions"] = [
    {
      label: lang.string("common.systemPreferneces"),
      click: () => void platform.call(["os", "openMacScreenCapturePreferences"]),
    },
    { label: "Skip Permission Check", click: () => void skipCheck() },
  ];
  showToast(lang.string("conference.shareScreen.noPermission"), { type: "danger", actions });
}

const readAddress = (image: unknown): string | undefined => {
  const address = typeof image === "object" && image ? Reflect.get(image, "base64") : undefined;
  return typeof address === "string" && address ? address : undefined;
};

/**
 * Lets the user capture a part of the screen. The picture is copied to the clipboard and inserted
 * into the send box of the chat that was active at the beginning.
 */
export async function captureAndCutScreenImage(
  hideWindow = false,
  skipPermissionCheck = false,
  sendToChat = true,
): Promise<null | undefined> {
  if (!canCaptureScreen()) {
    throw new Error(`The platform(${platform.type}) not support capture screenshot.`);
  }
  const cgid = getActiveChatGid();
  try {
    if (!skipPermissionCheck && !(await mayCapture())) {
      explainPermission(() => captureAndCutScreenImage(hideWindow, true));
      return undefined;
    }
    const image = await platform.call(["screenshot", "captureAndCutScreenImage"], hideWindow);
    if (!sendToChat || !cgid) return undefined;
    setActiveChat(cgid);
    const address = readAddress(image);
    if (!address) return null;
    const file = await base64ToFile(address, `screenshot-${Date.now()}.png`);
    sendContentToChat(file, { type: "image", cgid });
  } catch (error) {
    console.warn("Capture screen image error: ", error);
  }
  return undefined;
}
