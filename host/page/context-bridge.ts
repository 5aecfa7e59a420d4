/** The page bridge shares its script world with the page: nothing has to be carried anywhere. */
import type { Calls } from "@host/electron-types";
import type * as Electron from "electron";

export const contextBridge = {
  executeInMainWorld: ({ func, args = [] }: Electron.ExecutionScript): unknown => func(...args),
} satisfies Calls<Pick<Electron.ContextBridge, "executeInMainWorld">>;
