/** Embedded web pages (`<webview>`). */
import { join } from "node:path";
import {
  app,
  BrowserWindow,
  shell,
  type WebContents,
  type WebFrameMain,
  type WebPreferences,
} from "electron";
import type { WindowRequest } from "@/constants/channel-data";
import type { Payload } from "@/constants/channels";
import { remoteEvents } from "@/constants/remote-events";
import { bindContextMenu } from "./context-menu";
import { leavesPackage, preparePackagePage } from "./package-pages";
import { addStartScript } from "./start-script";
import { answerWindowRequest } from "./window-requests";

/**
 * Frames without scripts of others: the browser's own view of PDFs, and empty ones in a page from a
 * package, which only loads files of that package.
 */
const HARMLESS = /^(?:chrome-extension:|file:\/\/$)/;

interface FramedPage {
  mainFrame: { framesInSubtree: readonly Pick<WebFrameMain, "origin" | "url">[] };
}

interface PageHolder {
  sendToRenderer(
    channel: typeof remoteEvents.WEBVIEW_NEW_WINDOW,
    ...args: Payload<typeof remoteEvents.WEBVIEW_NEW_WINDOW>
  ): void;
}

/** @param startScript the address of a package's script */
function choosePreload(startScript = ""): string {
  const bridge = join(app.getAppPath(), "assets", "webapp-bridge.js");
  try {
    return startScript ? addStartScript(bridge, startScript) : bridge;
  } catch (error) {
    console.error(">> The start script of an app can't be used.", startScript, error);
    return bridge;
  }
}

/** Returns whether the page may be embedded, and limits what it can do. */
export function prepareEmbeddedPage(
  preferences: WebPreferences,
  { src = "", nodeintegration, preload }: Record<string, string>,
): boolean {
  Object.assign(preferences, {
    preload: choosePreload(preload),
    nodeIntegration: false,
    nodeIntegrationInSubFrames: false,
    nodeIntegrationInWorker: false,
    contextIsolation: true,
    sandbox: true,
    webSecurity: true,
    // Shows PDFs.
    plugins: true,
  } satisfies WebPreferences);
  const protocol = URL.canParse(src) ? new URL(src).protocol : "";
  if (/^https?:$/.test(protocol)) return true;
  // Only apps request it, so other views never show files.
  if (protocol !== "file:" || !nodeintegration) return false;
  preparePackagePage(preferences, src);
  return true;
}

/**
 * Lists the frames whose scripts may have requested a window: Electron doesn't name the requesting one.
 * An empty frame is described by the origin of the page that has created it.
 */
export function listFrames({ mainFrame }: FramedPage): string[] {
  return mainFrame.framesInSubtree
    .map(({ url, origin }) => (/^(?:about:|blob:|$)/.test(url) ? origin : url))
    .filter((address) => !HARMLESS.test(address));
}

/** Requests of a page per second. Turning the wheel causes up to a hundred. */
const MOST_REQUESTS = 200;

/** Also reports new-window requests of embedded pages to the page that embeds them. */
export function bindEmbeddedPages(contents: WebContents, holder: PageHolder): void {
  contents.on("will-attach-webview", (event, preferences, attributes) => {
    if (prepareEmbeddedPage(preferences, attributes)) return;
    event.preventDefault();
    console.warn(">> Refused to embed a page that is neither from the web nor from an app.");
  });
  contents.on("did-attach-webview", (_event, embedded) => {
    let count = 0;
    const report = (request: Omit<WindowRequest, "frames">) => {
      if (count === 0) {
        setTimeout(() => {
          count = 0;
        }, 1000);
      }
      count += 1;
      // A page can go on without end, which would slow down the window and fill the log.
      if (count > MOST_REQUESTS) return;
      holder.sendToRenderer(remoteEvents.WEBVIEW_NEW_WINDOW, embedded.id, {
        ...request,
        frames: listFrames(embedded),
      });
    };
    embedded.setWindowOpenHandler(({ url, frameName, features, disposition, referrer }) => {
      const { url: referrerUrl, policy } = referrer;
      report({
        url,
        frameName,
        features,
        disposition,
        referrer: { url: referrerUrl, policy },
      });
      return { action: "deny" };
    });
    embedded.on("will-navigate", (event) => {
      const { url } = event;
      if (!leavesPackage(embedded.getURL(), url)) return;
      event.preventDefault();
      report({
        url,
        frameName: "",
        features: "",
        disposition: "foreground-tab",
        referrer: { url: "", policy: "default" },
      });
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
