/** Embedded web pages (`<webview>`). */
import { app, BrowserWindow, shell, type WebContents } from "electron";
import type { Payload } from "@/constants/channels";
import { remoteEvents } from "@/constants/remote-events";
import { bindContextMenu } from "./context-menu";
import { answerWindowRequest } from "./window-requests";

interface PageHolder {
  sendToRenderer(
    channel: typeof remoteEvents.WEBVIEW_NEW_WINDOW,
    ...args: Payload<typeof remoteEvents.WEBVIEW_NEW_WINDOW>
  ): void;
}

/** Reports new-window requests of embedded pages to the page that embeds them. */
export function bindEmbeddedPages(contents: WebContents, holder: PageHolder): void {
  contents.on("did-attach-webview", (_event, embedded) => {
    embedded.setWindowOpenHandler(({ url, frameName, features, disposition, referrer }) => {
      const { url: referrerUrl, policy } = referrer;
      holder.sendToRenderer(remoteEvents.WEBVIEW_NEW_WINDOW, embedded.id, {
        url,
        frameName,
        features,
        disposition,
        referrer: { url: referrerUrl, policy },
      });
      return { action: "deny" };
    });
  });
}

/** Default handlers, until the page is attached to an application window. */
export function handleEmbeddedPageCreated(contents: WebContents): void {
  contents.setWindowOpenHandler((details) => {
    const answer = answerWindowRequest("embedded", details, app.getAppPath());
    if (answer === "openInBrowser") {
      shell
        .openExternal(details.url)
        .catch((error) => console.error(">> TavrixApp: cannot open address", error));
    } else console.warn(">> TavrixApp: denied window of an embedded page", details.url);
    return { action: "deny" };
  });
  bindContextMenu(contents, {
    title: () => `Webview: ${contents.getURL()}`,
    window: () => BrowserWindow.fromWebContents(contents.hostWebContents ?? contents),
  });
}
