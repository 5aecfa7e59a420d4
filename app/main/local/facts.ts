import { app } from "electron";
import { ENVIRONMENT_VARIABLES } from "@/constants";
import type { MachineFacts } from "@/constants/channel-data";

const pathNames = ["userData", "temp", "desktop", "exe"] as const;

const isSet = (entry: [string, string | undefined]): entry is [string, string] =>
  entry[1] !== undefined;

export const readFacts = (): MachineFacts => ({
  platform: process.platform,
  arch: process.arch,
  versions: Object.fromEntries(Object.entries(process.versions).filter(isSet)),
  environment: Object.fromEntries(
    ENVIRONMENT_VARIABLES.map((name): [string, string | undefined] => [
      name,
      process.env[name],
    ]).filter(isSet),
  ),
  commandLine: process.argv,
  workingFolder: process.cwd(),
  appPath: app.getAppPath(),
  locale: app.getLocale(),
  paths: Object.fromEntries(pathNames.map((name) => [name, app.getPath(name)])),
});
