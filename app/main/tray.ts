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

/** Puts the icon of one main window into the tray. */
export function buildMainWindowTray(window: AppWindow, createMainWindow: () => void): BuiltTray {
  const { normal, gray } = loadStateImages();
  const open = (source: "tray-icon" | "tray-menu"): void => {
    window.sendToRenderer(remoteEvents.REQUEST_OPEN_FROM_TRAY, source);
    window.showAndFocus();
  };

  const tray = new Tray(normal);
  tray.setToolTip(mainLang.string("app.title", mainConfig.pkg.displayName));
  if (isMac) tray.on("mouse-down", () => open("tray-icon"));
  else tray.on("click", () => open("tray-icon"));
  tray.setContextMenu(
    Menu.buildFromTemplate([
      { label: mainLang.string("common.open"), click: () => open("tray-menu") },
      { label: mainLang.string("menu.createNewWindow"), click: createMainWindow },
      { label: mainLang.string("common.exit"), click: () => window.close("quit") },
    ]),
  );
  const blankTray = loadImage("tray-icon-transparent.png");
  return { tray, icons: { normalTray: normal, grayTray: gray, blankTray } };
}
