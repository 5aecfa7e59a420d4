/** What this page is and where it runs; read once, when the page loads. */
const { pathDirname, pathJoin, pathResolve } = localAPI;

const system = localAPI.osPlatform();
const isOSX = system === "darwin";
const isWindowsOS = system === "win32";

const dataPath = shellAPI.getPath("userData");
const appRoot = shellAPI.getAppPath();
pageEnvironment.APP_ROOT = appRoot;

/** The folder that an update replaces: on macOS the bundle, elsewhere the folder of the program. */
export function getDesktopRootPath(): string {
  // In development the running program belongs to the machine.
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
  /** Page file, scripts and media lie here. */
  appRoot,
  /** `lang`, `build-in` and `bin` lie here. */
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
