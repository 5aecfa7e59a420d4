/** Folders of the application and its data, named as in Electron's `app.getPath`. */
import { existsSync, readFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { basename, dirname, isAbsolute, join, resolve } from "node:path";

/** Contains the page file, `dist`, `media` and the manifest. */
export const applicationFolder = resolve(process.env.TAVRIX_APP_PATH ?? process.cwd());

interface Manifest {
  name?: string;
  productName?: string;
  version?: string;
}

function readManifest(): Manifest {
  try {
    return JSON.parse(readFileSync(join(applicationFolder, "package.json"), "utf8"));
  } catch {
    return {};
  }
}

export const manifest = readManifest();
export const packagedName = manifest.productName ?? manifest.name ?? basename(applicationFolder);

const home = process.env.HOME || homedir();
const configFolder = process.env.XDG_CONFIG_HOME || join(home, ".config");

/** Reads a folder from the user's desktop settings, for example `XDG_DOWNLOAD_DIR`. */
function readUserFolder(key: string, fallback: string): string {
  const file = join(configFolder, "user-dirs.dirs");
  const text = existsSync(file) ? readFileSync(file, "utf8") : "";
  const value = new RegExp(`^${key}="(.*)"`, "m").exec(text)?.[1]?.replace("$HOME", home);
  return value && isAbsolute(value) ? value : join(home, fallback);
}

const defaults: Record<string, () => string> = {
  home: () => home,
  appData: () => configFolder,
  userData: () => join(configFolder, packagedName),
  sessionData: () => getPath("userData"),
  temp: () => tmpdir(),
  exe: () => process.env.TAVRIX_EXE ?? join(dirname(applicationFolder), "tavrix"),
  module: () => getPath("exe"),
  desktop: () => readUserFolder("XDG_DESKTOP_DIR", "Desktop"),
  documents: () => readUserFolder("XDG_DOCUMENTS_DIR", "Documents"),
  downloads: () => readUserFolder("XDG_DOWNLOAD_DIR", "Downloads"),
  music: () => readUserFolder("XDG_MUSIC_DIR", "Music"),
  pictures: () => readUserFolder("XDG_PICTURES_DIR", "Pictures"),
  videos: () => readUserFolder("XDG_VIDEOS_DIR", "Videos"),
  logs: () => join(getPath("userData"), "logs"),
  crashDumps: () => join(getPath("userData"), "Crashpad"),
};
const chosen = new Map<string, string>();

export function getPath(name: string): string {
  const path = chosen.get(name) ?? defaults[name]?.();
  if (path === undefined) throw new Error(`Failed to get '${name}' path`);
  return path;
}

export function setPath(name: string, path: string): void {
  if (!isAbsolute(path)) throw new Error("Path must be absolute");
  if (!(name in defaults)) throw new Error(`Failed to set path '${name}'`);
  chosen.set(name, path);
}
