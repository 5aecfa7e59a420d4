/**
 * Access to the folder `build-in`, which contains the installation's own settings and extensions.
 */
import { isRecord } from "@/utils/is-record";
import { env } from "./env";
import { fs } from "./fs";

const buildInPath = localAPI.pathJoin(env.appPath, "build-in");
const configPath = localAPI.pathJoin(buildInPath, "config.json");

const getBuildInConfig = (): unknown => fs.readJsonSync(configPath);

/** Deletes the preset login after its first use, unless it is locked. */
async function removeDefaultUser(): Promise<void> {
  const config = await fs.readJson(configPath);
  const ui = isRecord(config) && isRecord(config.ui) ? config.ui : {};
  const { defaultUser, ...others } = ui;
  if (!isRecord(config) || !defaultUser || (isRecord(defaultUser) && defaultUser.lock)) return;
  try {
    await fs.outputJson(configPath, { ...config, ui: others });
  } catch (error) {
    // The folder is read-only if the application was installed for all users of the machine.
    console.warn("The default user could not be removed.", error);
  }
}

export const buildIn = {
  buildInPath,
  getBuildInConfig,
  getBuildInExtensions: (): Promise<unknown> =>
    fs.readJson(localAPI.pathJoin(buildInPath, "extensions.json")),
  removeDefaultUser,
};
