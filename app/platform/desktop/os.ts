import { env } from "./env";
import { toFileName } from "./file-name";

const { pathJoin } = localAPI;

/** Where a file of an account lies. Each part is one name, whatever a message put into it. */
const createUserDataPath = (identify: string, name: string, folder = "images"): string =>
  pathJoin(env.dataPath, "users", ...[identify, folder, name].map(toFileName));

const makeTmpFilePath = (suffix = ""): string =>
  pathJoin(env.dataPath, "tmp", `${crypto.randomUUID()}${suffix}`);

const SCREEN_CAPTURE_SETTINGS =
  "x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture";

/** On macOS people have to allow screen recording themselves; elsewhere there is nothing to open. */
async function openMacScreenCapturePreferences(): Promise<void> {
  if (env.isOSX) await shellAPI.shellOpenExternal(SCREEN_CAPTURE_SETTINGS);
}

export const os = {
  createUserDataPath,
  makeTmpFilePath,
  openMacScreenCapturePreferences,
  /** Seconds since the system started. */
  uptime: localAPI.osUptime,
};
