export const isMac = process.platform === "darwin";
export const isWindows = process.platform === "win32";
export const isLinux = process.platform === "linux";

/**
 * On macOS the system asks the application to quit, then closes its windows one by one. A window
 * that held its close back has to ask for the quit again.
 */
export const macQuit = { isRequested: false };
