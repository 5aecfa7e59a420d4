import { app } from "electron";
import type { MachineFacts } from "@/constants/channel-data";

const pathNames = ["userData", "temp", "desktop", "exe"] as const;

/** What pages may know of the program's environment: switches for development, no secrets. */
const environmentNames = [
  "DIRNAME",
  "LANG",
  "NODE_ENV",
  "HOT",
  "HOT_SERVER",
  "HTTPS",
  "PERF",
  "REACT_PERF",
  "PERF_FPS_INTERVAL",
  "EXTENSIONS_PATH",
  "SKIP_INSTALL_EXTENSIONS",
  "BROWSER_URL_PARAMS",
  "DEV_TOOLS",
];

const isSet = (entry: [string, string | undefined]): entry is [string, string] =>
  entry[1] !== undefined;

export const readFacts = (): MachineFacts => ({
  platform: process.platform,
  arch: process.arch,
  versions: Object.fromEntries(Object.entries(process.versions).filter(isSet)),
  environment: Object.fromEntries(
    environmentNames
      .map((name): [string, string | undefined] => [name, process.env[name]])
      .filter(isSet),
  ),
  commandLine: process.argv,
  workingFolder: process.cwd(),
  appPath: app.getAppPath(),
  locale: app.getLocale(),
  paths: Object.fromEntries(pathNames.map((name) => [name, app.getPath(name)])),
});
