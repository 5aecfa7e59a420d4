import type * as Electron from "electron";

/** The application only uses members that exist on macOS. */
export const systemPreferences = {} satisfies Partial<Electron.SystemPreferences>;
