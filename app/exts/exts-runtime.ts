/**
 * The object in which the parts of the extension system meet. Records and their registry use the
 * code loader and the permission checks through it, without importing them.
 */
import { connectExtensionRuntime, type ExtensionRuntime } from "@/utils/extension-runtime";
import type { OpenedApp } from "./opened-app";

/** What permission checks and the code loader read of an extension's record. */
export interface CheckedExtension {
  readonly name: string;
  /** The restricted view that extension code receives. */
  readonly proxy: object;
  /** Also true while the extension's code is being loaded. */
  readonly available: boolean;
  /** Only built-in extensions have one. They may use the whole API. */
  readonly buildIn: object | undefined;
  /** Provided by the company's server. */
  readonly isRemote: boolean;
  /** Requested API names and patterns. */
  readonly usesPermissions: readonly string[];
  /** Records an error that another account may not have, such as a refused call. */
  addAccountError(name: string, error: unknown): void;
}

export interface EntryUrlOptions {
  readonly entryID?: string | undefined;
  readonly disposition?: string;
  readonly [option: string]: unknown;
}

export interface ExtsRuntime extends ExtensionRuntime {
  readonly exts: { getExt(name: string): CheckedExtension | undefined };
  /** Runs a package's main file and returns what it exports. Throws the errors of the code. */
  evalCodeFromFile(extension: string, path: string): unknown;
  /** Calls an operation with the permissions of an extension. Throws if it is refused. */
  callExtensionAPI(extension: string, api: string, ...args: readonly unknown[]): unknown;
  /** Names of the operations that a permission pattern covers, such as "im" or "@L3". */
  getExtensionAPINameList?(pattern: string): readonly string[];
  /** The `require` of an extension's code. */
  extensionRequire?(extension: string | CheckedExtension, moduleName: string): unknown;
  /**
   * Asks the server for the address of an app. False if it has none. Only available in main windows.
   */
  getEntryVisitUrl?(entry: string | CheckedExtension, referer: string): Promise<string | false>;
  getOpenedApp?(idOrName: string): OpenedApp | undefined;
  isCurrentOpenedApp?(id: string): boolean;
}

declare global {
  var ExtsRuntime: ExtsRuntime | undefined;
}

let runtime: ExtsRuntime | undefined;

/** Makes the runtime available to extension records, to core modules and as a global. */
export function connectExtsRuntime(connected: ExtsRuntime): void {
  runtime = connected;
  globalThis.ExtsRuntime = connected;
  connectExtensionRuntime(connected);
}

/** Undefined in windows without extensions. */
export const getExtsRuntime = (): ExtsRuntime | undefined => runtime;
