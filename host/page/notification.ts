/**
 * Replaces the browser's notifications, which show the browser's name and settings. Desktops
 * without a notification service still use them.
 */
import type { Picture } from "@host/bus/notification";
import { host } from "./ipc-renderer";

const BrowserNotification = window.Notification;
const largestPicture = 128;

/** Open notifications by id. */
const shown = new Map<number, DesktopNotification>();
let lastKey = Math.floor(performance.timeOrigin);

async function readPicture(address: string): Promise<Picture | null> {
  if (address === "") return null;
  try {
    const file = await (await fetch(new URL(address, document.baseURI))).blob();
    const bitmap = await createImageBitmap(file);
    const scale = Math.min(1, largestPicture / Math.max(bitmap.width, bitmap.height));
    const width = Math.max(1, Math.round(bitmap.width * scale));
    const height = Math.max(1, Math.round(bitmap.height * scale));
    const context = new OffscreenCanvas(width, height).getContext("2d");
    if (!context) return null;
    context.imageSmoothingQuality = "high";
    context.drawImage(bitmap, 0, 0, width, height);
    return {
      width,
      height,
      pixels: new Uint8Array(context.getImageData(0, 0, width, height).data),
    };
  } catch (error) {
    console.warn("The notification has no picture:", error);
    return null;
  }
}

type EventName = "click" | "close" | "error" | "show";

class DesktopNotification extends EventTarget {
  static readonly permission = "granted";
  static readonly requestPermission = async () => "granted" as const;

  readonly body: string;
  readonly data: unknown;
  readonly icon: string;
  readonly silent: boolean;
  readonly tag: string;
  onclick: ((event: Event) => unknown) | null = null;
  onclose: ((event: Event) => unknown) | null = null;
  onerror: ((event: Event) => unknown) | null = null;
  onshow: ((event: Event) => unknown) | null = null;
  readonly #key = ++lastKey;
  #close = () => host.send("close-notification", this.#key);
  #isClosed = false;

  constructor(
    readonly title: string,
    private readonly options: NotificationOptions = {},
  ) {
    super();
    this.body = options.body ?? "";
    this.data = options.data ?? null;
    this.icon = options.icon ?? "";
    this.silent = options.silent ?? false;
    this.tag = options.tag ?? "";
    this.#show().catch((error) => {
      console.warn("The notification can't be shown:", error);
      this.tell("error");
    });
  }

  async #show() {
    const content = { title: this.title, body: this.body, isSilent: this.silent };
    const picture = await readPicture(this.icon);
    if (this.#isClosed) return;
    shown.set(this.#key, this);
    if (await host.invoke("show-notification", this.#key, { ...content, picture })) {
      this.tell("show");
      if (this.#isClosed) this.#close();
    } else this.#showInBrowser();
  }

  #showInBrowser() {
    shown.delete(this.#key);
    if (this.#isClosed) return;
    const notification = new BrowserNotification(this.title, this.options);
    this.#close = () => notification.close();
    for (const name of ["click", "close", "error", "show"] as const)
      notification.addEventListener(name, () => this.tell(name));
    // As on other desktops, a click closes it. It would cover the window for half a minute.
    notification.addEventListener("click", () => notification.close());
  }

  tell(name: EventName): void {
    if (name === "close") shown.delete(this.#key);
    const event = new Event(name, { cancelable: true });
    this[`on${name}`]?.(event);
    this.dispatchEvent(event);
  }

  close(): void {
    this.#isClosed = true;
    this.#close();
  }
}

export function replaceNotifications(): void {
  Object.defineProperty(window, "Notification", {
    value: DesktopNotification,
    configurable: true,
    writable: true,
  });
  host.on("notification", (_, key: number, name: EventName) => shown.get(key)?.tell(name));
}
