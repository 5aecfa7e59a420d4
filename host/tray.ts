/** The `Tray` class. Without a tray on the desktop it does nothing. */
import { EventEmitter } from "node:events";
import type * as Electron from "electron";
import { app } from "./app";
import { TrayIcon, type TrayIconContent } from "./bus/tray-icon";
import type { Calls } from "./electron-types";
import { Menu } from "./menu";
import { NativeImage, nativeImage } from "./native-image";

export class Tray extends EventEmitter {
  #image: object | string;
  #hint = "";
  #menu: Menu | null = null;
  #isDestroyed = false;
  #icon: TrayIcon | null = null;

  constructor(image: object | string) {
    super();
    this.#image = image;
    // Deferred, so that the first settings are sent together with the icon.
    setImmediate(() => {
      this.#show().catch((error) => console.warn("The tray shows no icon:", error));
    });
  }

  async #show() {
    const icon = await TrayIcon.create(this.#content, {
      click: () => this.emit("click", {}, { x: 0, y: 0, width: 0, height: 0 }, { x: 0, y: 0 }),
      choose: (command) => this.#menu?.findCommand(command)?.click({}, null),
    });
    if (this.#isDestroyed) icon?.remove();
    else this.#icon = icon;
    // Settings may have changed while the icon was being created.
    this.#icon?.update(this.#content);
  }

  get #content(): TrayIconContent {
    const image =
      typeof this.#image === "string" ? nativeImage.createFromPath(this.#image) : this.#image;
    return {
      title: app.getName(),
      hint: this.#hint,
      image: image instanceof NativeImage ? image.toBitmap() : null,
      items: this.#menu?.describe() ?? [],
    };
  }

  setImage(image: object | string): void {
    this.#image = image;
    this.#icon?.setImage(this.#content.image);
  }

  setToolTip(text: string): void {
    this.#hint = text;
    this.#icon?.setHint(text);
  }

  setContextMenu(menu: object | null): void {
    this.#menu = menu instanceof Menu ? menu : null;
    this.#icon?.setMenu(this.#content.items);
  }

  /** Only macOS shows a text beside the icon. */
  setTitle(_title: string): void {}

  /** Also true while no panel shows the icon, because the user couldn't click it. */
  isDestroyed(): boolean {
    return this.#isDestroyed || !this.#icon?.isShown;
  }

  destroy(): void {
    this.#isDestroyed = true;
    this.#icon?.remove();
    this.#icon = null;
    this.removeAllListeners();
  }
}

Tray satisfies new (
  image: Electron.NativeImage,
) => Calls<
  Pick<
    Electron.Tray,
    "destroy" | "isDestroyed" | "setContextMenu" | "setImage" | "setTitle" | "setToolTip"
  >
>;
