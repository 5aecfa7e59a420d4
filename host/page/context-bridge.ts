/**
 * The `contextBridge` module. Bridge and page share one script world here, so nothing is copied.
 */
import type { Calls } from "@host/electron-types";
import type * as Electron from "electron";

export const contextBridge = {
  executeInMainWorld: ({ func, args = [] }: Electron.ExecutionScript): unknown => func(...args),
} satisfies Calls<Pick<Electron.ContextBridge, "executeInMainWorld">>;
