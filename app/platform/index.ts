/**
 * Entry point for desktop services. Importing it also applies the installation's settings to the
 * configuration.
 */
import { updateConfig } from "@/config";
import { isRecord } from "@/utils/is-record";
import { setKeyNaming } from "@/utils/shortcut";
import { type ModuleTable, modules } from "./desktop";
import { PlatformModule } from "./platform-module";

export const platform = new PlatformModule<ModuleTable>(modules);
export type Platform = typeof platform;

/**
 * Keys that the installation's settings can't change, because they control the rights of
 * extensions.
 */
const FIXED_KEYS = ["permissions", "localExtensions.enabled"];

function mergeBuildInConfig(): void {
  const file = modules.buildIn.getBuildInConfig();
  if (!isRecord(file)) return;
  const system = Object.entries(isRecord(file.system) ? file.system : {});
  updateConfig({
    ...file,
    system: Object.fromEntries(system.filter(([key]) => !FIXED_KEYS.includes(key))),
  });
}

// A child window copies the settings of its main window, which is faster than reading the file again.
const mainWindow: Window | null = window.opener;
if (mainWindow?.$config) updateConfig({ ...mainWindow.$config });
else mergeBuildInConfig();
setKeyNaming(modules.env.isOSX ? "osx" : modules.env.isWindowsOS ? "windows" : "other");

declare global {
  var $platform: Platform;
}
globalThis.$platform = platform;

export const platformCall = platform.call;
export const platformAccess = platform.access;
export const platformHas = platform.has;

export default platform;
