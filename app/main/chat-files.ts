/**
 * An HTML file from a chat has the origin of the chat server. In the default session, its scripts would
 * have the user's login. Views of such files therefore use a session of their own, and embedded pages
 * of the default session can't load them, neither by a redirect nor in a frame.
 */
import type { OnBeforeRequestListenerDetails, Session, WebContents } from "electron";
import { isFileDownload } from "@/utils/file-download";

type Request = Pick<OnBeforeRequestListenerDetails, "resourceType" | "url"> & {
  webContents?: Pick<WebContents, "getType"> | null;
};

export const isChatFile = ({ resourceType, url, webContents }: Request): boolean =>
  (resourceType === "mainFrame" || resourceType === "subFrame") &&
  webContents?.getType() === "webview" &&
  isFileDownload(url);

export function keepChatFilesApart({ cookies, webRequest }: Session): void {
  // Only a chat server has this cookie of the user.
  const hasLogin = async (url: string) => (await cookies.get({ url, name: "sid" })).length > 0;
  webRequest.onBeforeRequest({ urls: ["http://*/*", "https://*/*"] }, (details, callback) => {
    if (!isChatFile(details)) return callback({});
    hasLogin(details.url).then(
      (cancel) => callback({ cancel }),
      () => callback({ cancel: true }),
    );
  });
}
