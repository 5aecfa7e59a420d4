/** The page, the desktop and facts about them. */
import config from "@/config";
import type { NewExtensionAPI } from "@/exts/extension-api";
import platform from "@/platform";

const { processArch, processArgv, processEnv, processVersions, osPlatform } = localAPI;

/** Pages have no process of their own, so extensions get what the main process says about itself. */
const process = {
  arch: processArch,
  argv: processArgv,
  env: processEnv,
  platform: osPlatform(),
  versions: processVersions,
};

const { version, productName, displayName, displayVersion } = config.pkg;

const facts: Readonly<Record<string, unknown>> = {
  version,
  productName,
  displayName,
  displayVersion,
  arch: platform.modules.env.arch,
  os: platform.modules.env.os,
  userAgent: navigator.userAgent,
};

export const environment: readonly NewExtensionAPI[] = [
  { name: "platform", level: 7, moduleName: "platform", data: platform },
  ...Object.entries(facts).map(([name, data]) => ({ name: `env.${name}`, level: 5, data })),
  ...Object.entries(processVersions).map(([component, data]) => ({
    name: `env.${component}`,
    level: 7,
    dataType: `${component}Version: string`,
    data,
  })),
];

export const page: readonly NewExtensionAPI[] = [
  {
    name: "window.window",
    level: 6,
    moduleName: "window",
    dataType: "window: Window",
    data: window,
  },
  { name: "window.document", level: 6, dependencies: "window.window", data: document },
  { name: "node.global.process", level: 7, dataType: "process: object", data: process },
];
