/** All modules that are available through `platform`. */
import "./page-only";
import "./file-path";
import "./perf";
import { PlatformType } from "@/constants";
import { remoteEvents } from "@/constants/remote-events";
import { Socket } from "@/platform/common/socket";
import { sound } from "@/platform/common/sound";
import { autoUpdater } from "./auto-updater";
import { buildIn } from "./build-in";
import { clipboard } from "./clipboard";
import { contextmenu, webview } from "./context-menu";
import { docCookies } from "./cookies";
import { crypto } from "./crypto";
import { dialog } from "./dialog";
import { displayMedia } from "./display-media";
import { env } from "./env";
import { fs } from "./fs";
import { image } from "./image";
import { init } from "./init";
import { language } from "./language";
import { net } from "./net";
import { netTools } from "./net-tools";
import { notify } from "./notify";
import { os } from "./os";
import { screenshot } from "./screenshot";
import { shortcut } from "./shortcut";
import { ui } from "./ui";

/**
 * Decides `displayName` below: without an Electron version, the name is built from the browser
 * engine instead.
 */
const { electron } = localAPI.processVersions;
const engine = /Chrom\w+\/([\d.]+)/.exec(navigator.userAgent)?.[1] ?? "";

/** Services that this system doesn't support are left out, so that `has` returns false. */
export const modules = {
  type: PlatformType.desktop,
  displayName: electron ? `Electron ${electron}` : `Chromium ${engine}`,
  init,
  language,
  env,
  screenshot,
  contextmenu,
  image,
  ui,
  shortcut,
  dialog,
  fs,
  os,
  sound,
  net,
  crypto,
  Socket,
  notify,
  clipboard,
  webview,
  buildIn,
  autoUpdater,
  netTools,
  displayMedia,
  docCookies,
  remoteEvents,
};

/**
 * Derived from the object, so a module that is added to or removed from `modules` changes this
 * type as well, without a second list to maintain.
 */
export type ModuleTable = typeof modules;
