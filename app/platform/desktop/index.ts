/** The module table: what `platform` finds by a dotted path. */
import "./page-only";
import { PlatformType } from "@/constants";
import { remoteEvents } from "@/constants/remote-events";
import { Socket } from "@/platform/common/socket";
import { sound } from "@/platform/common/sound";
import { autoUpdater } from "./auto-updater";
import { buildIn } from "./build-in";
import { crypto } from "./crypto";
import { env } from "./env";
import { fs } from "./fs";
import { init } from "./init";
import { language } from "./language";
import { net } from "./net";
import { netTools } from "./net-tools";
import { notify } from "./notify";
import { os } from "./os";
import { ui } from "./ui";

const { electron } = localAPI.processVersions;
const engine = /Chrom\w+\/([\d.]+)/.exec(navigator.userAgent)?.[1] ?? "";

/** One module a member. A service that this system lacks is left out, not null. */
export const modules = {
  type: PlatformType.desktop,
  displayName: electron ? `Electron ${electron}` : `Chromium ${engine}`,
  init,
  language,
  env,
  ui,
  fs,
  os,
  sound,
  net,
  crypto,
  Socket,
  notify,
  buildIn,
  autoUpdater,
  netTools,
  remoteEvents,
};

export type ModuleTable = typeof modules;
