import { Menu, type NativeImage, Tray } from "electron";
import { remoteEvents } from "@/constants/remote-events";
import { mainConfig } from "./config";
import { loadImage } from "./images";
import { mainLang } from "./language";
import { isMac } from "./platform";
import type { AppWindow } from "./windows/app-window";
import type { BuiltTray } from "./windows/tray-window";

type Images = Record<"normal" | "gray", string>;

const plainImages: Images = { normal: "tray-icon.png", gray: "tray-gray-icon.png" };
const platformImages: Partial<Record<NodeJS.Platform, Images>> = {
  darwin: { normal: "tray-iconTemplate.png", gray: "tray-iconTemplate.png" },
  win32: { normal: "tray-icon.ico", gray: "tray-gray-icon.ico" },
};

function loadStateImages(): Record<"normal" | "gray", NativeImage> {
  const names = platformImages[process.platform];
  const normal = names && loadImage(names.normal);
  return names && normal && !normal.isEmpty()
    ? { normal, gray: loadImage(names.gray) }
    : { normal: loadImage(plainImages.normal), gray: loadImage(plainImages.gray) };
}

function openFromTray(window: AppWindow, source: "tray-icon" | "tray-menu"): void {
  window.sendToRenderer(remoteEvents.REQUEST_OPEN_FROM_TRAY, source);
  window.showAndFocus();
}

export const buildTrayMenu = (window: AppWindow, createMainWindow: () => void): Menu =>
  Menu.buildFromTemplate([
    { label: mainLang.string("common.open"), click: () => openFromTray(window, "tray-menu") },
    { label: mainLang.string("menu.createNewWindow"), click: createMainWindow },
    { label: mainLang.string("common.exit"), click: () => window.close("quit") },
  ]);

/** Creates the tray icon of a main window. */
export function buildMainWindowTray(window: AppWindow, createMainWindow: () => void): BuiltTray {
  const { normal, gray } = loadStateImages();
  const tray = new Tray(normal);
  tray.setToolTip(mainLang.string("app.title", mainConfig.pkg.displayName));
  if (isMac) tray.on("mouse-down", () => openFromTray(window, "tray-icon"));
  else tray.on("click", () => openFromTray(window, "tray-icon"));
  tray.setContextMenu(buildTrayMenu(window, createMainWindow));
  const blankTray = loadImage("tray-icon-transparent.png");
  return { tray, icons: { normalTray: normal, grayTray: gray, blankTray } };
}
