/**
 * HTML files from chats have the origin of the chat server, so in the default session their scripts could
 * use the user's login. Views of such files therefore have a separate session, and this module prevents
 * embedded pages of the default session from loading them by a redirect or in a frame.
 */
import type { OnBeforeRequestListenerDetails, Session } from "electron";
import { isFileDownload } from "@/utils/file-download";

const isChatFile = ({ resourceType, url, webContents }: OnBeforeRequestListenerDetails): boolean =>
  (resourceType === "mainFrame" || resourceType === "subFrame") &&
  webContents?.getType() === "webview" &&
  isFileDownload(url);

export function keepChatFilesApart({ cookies, webRequest }: Session): void {
  // Only the chat server has this cookie.
  const hasLogin = async (url: string) => (await cookies.get({ url, name: "sid" })).length > 0;
  webRequest.onBeforeRequest({ urls: ["http://*/*", "https://*/*"] }, (details, callback) => {
    if (!isChatFile(details)) return callback({});
    hasLogin(details.url).then(
      (cancel) => callback({ cancel }),
      () => callback({ cancel: true }),
    );
  });
}
