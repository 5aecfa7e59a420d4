/** Serves the element `<webview>` of the application's pages. */
import { app } from "@host/app";
import { createCancellableEvent } from "@host/cancellable-event";
import { hostCalls, type InvokeEvent, type MessageEvent } from "@host/ipc-main";
import { allContents } from "@host/page-contents";
import { session } from "@host/session";
import type { WebContents } from "@host/web-contents";
import type * as Electron from "electron";
import { FileSite, isFileAddress } from "./file-site";
import { describeSandbox, Guest } from "./guest";
import { findPrefix } from "./session-cookies";

export interface AttachedGuest {
  id: number;
  /** Attributes of the frame that shows the page. */
  frame: { src: string; sandbox: string; allow: string; credentialless?: "" };
}

/** What embedded pages may do. The browser refuses everything else without asking the user. */
const PERMISSIONS = "fullscreen *; clipboard-write *";
/** Lets pages from files request data from servers in the company's network. */
const NETWORK = "local-network-access *; local-network *; loopback-network *";

hostCalls.handle(
  "host:attach-guest",
  ({ sender }: InvokeEvent, params: Record<string, string>): AttachedGuest | null => {
    const webPreferences: Electron.WebPreferences = {
      preload: params.preload,
      partition: params.partition,
    };
    const event = createCancellableEvent({});
    sender.emit("will-attach-webview", event, webPreferences, params);
    if (event.defaultPrevented) return null;
    const { src = "" } = params;
    const { partition = "" } = webPreferences;
    const isLasting = partition.startsWith("persist:");
    const isFile = isFileAddress(src) && isLasting;
    const isIsolated = partition !== "" && !isLasting;
    const { webRequest } = partition ? session.fromPartition(partition) : session.defaultSession;
    const guest = new Guest(sender, {
      src,
      userAgent: params.useragent ?? "",
      preload: webPreferences.preload ?? "",
      isIsolated,
      cookiePrefix: isLasting ? findPrefix(partition) : null,
      webRequest,
      files: isFile ? new FileSite(partition) : null,
    });
    const close = () => guest.close();
    sender.once("destroyed", close);
    guest.once("destroyed", () => {
      sender.off("destroyed", close);
      sender.frames.forget(guest);
    });
    app.emit("web-contents-created", {}, guest);
    sender.emit("did-attach-webview", {}, guest);
    return {
      id: guest.id,
      frame: {
        src: sender.frames.expect(guest),
        sandbox: describeSandbox({ isIsolated }),
        allow: isFile ? `${PERMISSIONS}; ${NETWORK}` : PERMISSIONS,
        ...(isIsolated && { credentialless: "" }),
      },
    };
  },
);

function findGuest(sender: WebContents, id: number): Guest | null {
  const guest = allContents.get(id);
  return guest instanceof Guest && guest.hostWebContents === sender ? guest : null;
}

const commands = {
  close: (guest) => guest.close(),
  goBack: (guest) => guest.goBack(),
  goForward: (guest) => guest.goForward(),
  openDevTools: (guest) => guest.openDevTools(),
  reload: (guest) => guest.reload(),
  reloadIgnoringCache: (guest) => guest.reloadIgnoringCache(),
  stop: (guest) => guest.stop(),
} satisfies Record<string, (guest: Guest) => void>;
export type GuestCommand = keyof typeof commands;

hostCalls.on("host:command-guest", ({ sender }: MessageEvent, id: number, name: GuestCommand) => {
  const guest = findGuest(sender, id);
  if (guest) commands[name](guest);
});

const operations = {
  executeJavaScript: (guest, code, userGesture) =>
    guest.executeJavaScript(String(code), userGesture === true),
  insertCSS: (guest, css) => guest.insertCSS(String(css)),
  loadURL: (guest, url) => guest.loadURL(String(url)),
} satisfies Record<string, (guest: Guest, ...args: unknown[]) => Promise<unknown>>;
export type GuestOperation = keyof typeof operations;

hostCalls.handle(
  "host:ask-guest",
  ({ sender }: InvokeEvent, id: number, name: GuestOperation, ...args: unknown[]) => {
    const guest = findGuest(sender, id);
    if (!guest) throw new Error("The embedded page has been removed.");
    return Reflect.apply(operations[name], undefined, [guest, ...args]);
  },
);
