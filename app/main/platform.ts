export const isMac = process.platform === "darwin";
export const isWindows = process.platform === "win32";
export const isLinux = process.platform === "linux";

/**
 * macOS asks the application to quit, then closes its windows one by one. A window that prevented
 * its close has to request the quit again.
 */
export const macQuit = { isRequested: false };
