import type * as Electron from "electron";

/** All that the application asks here is for macOS: on Linux, Electron offers none of it either. */
export const systemPreferences = {} satisfies Partial<Electron.SystemPreferences>;
