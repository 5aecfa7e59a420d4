import { env } from "./env";
import { toFileName } from "./file-name";

const { pathJoin } = localAPI;

/** Path of an account's file. Each part is escaped, since names can come from messages. */
const createUserDataPath = (identify: string, name: string, folder = "images"): string =>
  pathJoin(env.dataPath, "users", ...[identify, folder, name].map(toFileName));

const makeTmpFilePath = (suffix = ""): string =>
  pathJoin(env.dataPath, "tmp", `${crypto.randomUUID()}${suffix}`);

const SCREEN_CAPTURE_SETTINGS =
  "x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture";

/**
 * Opens the settings in which macOS users allow screen recording. Does nothing on other systems.
 */
async function openMacScreenCapturePreferences(): Promise<void> {
  if (env.isOSX) await shellAPI.shellOpenExternal(SCREEN_CAPTURE_SETTINGS);
}

export const os = {
  createUserDataPath,
  makeTmpFilePath,
  openMacScreenCapturePreferences,
  uptime: localAPI.osUptime,
};
