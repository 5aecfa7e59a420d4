/** Facts about this page and its system, read when the page loads. */
const { pathDirname, pathJoin, pathResolve } = localAPI;

const system = localAPI.osPlatform();
const isOSX = system === "darwin";
const isWindowsOS = system === "win32";

const dataPath = shellAPI.getPath("userData");
const appRoot = shellAPI.getAppPath();
pageEnvironment.APP_ROOT = appRoot;

/**
 * The folder that an update replaces: the application bundle on macOS, else the program's folder.
 */
export function getDesktopRootPath(): string {
  // During development the running program is Node.js or Electron itself.
  if (pageEnvironment.HOT) {
    return pathJoin(pathDirname(appRoot), isOSX ? "tavrix.custom.app" : "tavrix.custom");
  }
  const program = shellAPI.getPath("exe");
  return isOSX ? pathResolve(program, "..", "..", "..") : pathDirname(program);
}

export const env = {
  arch: localAPI.processArch,
  os: isOSX ? "mac" : isWindowsOS ? "win" : "linux",
  isWindowsOS,
  isOSX,
  isLinux: !isOSX && !isWindowsOS,
  dataPath,
  desktopPath: shellAPI.getPath("desktop"),
  tmpPath: pathJoin(dataPath, "temp"),
  /** Folder of the page file, scripts and media. */
  appRoot,
  /** Folder of `lang`, `build-in` and `bin`. */
  get appPath() {
    return pathDirname(appRoot);
  },
  get rootPath() {
    return getDesktopRootPath();
  },
  windowName: pageEnvironment.WIN_NAME ?? "",
  parentWindowName: pageEnvironment.PARENT_WIN_NAME ?? "",
  entryName: pageEnvironment.ENTRY ?? "",
} as const;
