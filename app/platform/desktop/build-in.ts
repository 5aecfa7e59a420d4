/** The folder of what an installation brings along: its settings and its extensions. */
import { isRecord } from "@/utils/is-record";
import { env } from "./env";
import { fs } from "./fs";

const buildInPath = localAPI.pathJoin(env.appPath, "build-in");
const configPath = localAPI.pathJoin(buildInPath, "config.json");

const getBuildInConfig = (): unknown => fs.readJsonSync(configPath);

/** The login that the installation offered has been used: it isn't offered again, unless locked. */
async function removeDefaultUser(): Promise<void> {
  const config = await fs.readJson(configPath);
  const ui = isRecord(config) && isRecord(config.ui) ? config.ui : {};
  const { defaultUser, ...others } = ui;
  if (!isRecord(config) || !defaultUser || (isRecord(defaultUser) && defaultUser.lock)) return;
  try {
    await fs.outputJson(configPath, { ...config, ui: others });
  } catch (error) {
    // Installed for all people of a machine, the folder is not theirs to change.
    console.warn("The default user could not be removed.", error);
  }
}

export const buildIn = {
  buildInPath,
  getBuildInConfig,
  getBuildInExtensions: (): unknown =>
    fs.readJsonSync(localAPI.pathJoin(buildInPath, "extensions.json")),
  removeDefaultUser,
};
