/**
 * What core modules use of the extension runtime. It loads after them, and some windows have none:
 * operations offered to extensions wait here until it comes.
 */
import "./console-style";
import { briefForLog } from "./log-brief";

export interface ExtensionAPI {
  /** Dotted, as in "im.sendTextMessage". */
  readonly name: string;
  /** A "host" entry has no value: it only carries the level of a permission. */
  readonly type?: "lib" | "data" | "func" | "host" | "component";
  /** Who may use it, from 0 (every extension) to 7. */
  readonly level?: number | string;
  /** Called with the calling extension as its receiver. */
  func?(this: CallingExtension, ...args: never[]): unknown;
  readonly data?: unknown;
  readonly moduleName?: string | true;
  readonly dataType?: string;
  readonly libExportAll?: boolean;
  readonly dependencies?: readonly string[] | string;
}

export interface CallingExtension {
  readonly name: string;
}

export interface ExtensionRecord extends CallingExtension {
  /** Gives a menu item of this extension its label and icon. */
  formatContextMenuItem?<Item extends object>(item: Item): Item;
}

/** Takes over addresses: opens them in another way, or says what their cards show. */
export interface UrlInspector {
  /** True or false: dealt with. A text is an address to open instead. */
  open?(url: string): unknown;
  getUrl?(url: string): string | PromiseLike<string>;
  /** The page needn't be fetched. */
  readonly noMeta?: boolean;
  inspect?(...facts: readonly unknown[]): unknown;
  readonly provider?: string;
}

export interface ExtensionRuntime {
  getUrlOpener?(url: string, element?: Element | null): UrlInspector | null | undefined;
  getUrlInspector?(url: string): UrlInspector | null | undefined;
  registerExtensionAPI(apis: ExtensionAPI | readonly ExtensionAPI[]): void;
  checkExtensionAPIPermission(extension: string | ExtensionRecord, api: string): boolean;
  /** Another client of the account has switched extensions off or on: true is off. */
  applyExtensionStates?(states: Readonly<Record<string, boolean>>): void;
  readonly exts: { getExt(name: string): ExtensionRecord | null | undefined };
}

const waiting: ExtensionAPI[] = [];
let runtime: ExtensionRuntime | undefined;

function register(api: ExtensionAPI): void {
  try {
    runtime?.registerExtensionAPI(api);
  } catch (error) {
    // The name is taken, as after an operation was removed and added again.
    console.error(error);
  }
}

/** Offers an operation to extensions, now or as soon as there is a runtime. */
export function registerExtensionAPI(api: ExtensionAPI): void {
  if (runtime) register(api);
  else waiting.push(api);
}

/** Called by the extension runtime once it can register operations and check permissions. */
export function connectExtensionRuntime(connected: ExtensionRuntime): void {
  runtime = connected;
  for (const api of waiting.splice(0)) register(api);
}

export const getExtensionRuntime = (): ExtensionRuntime | undefined => runtime;

/** Without a runtime every check fails. */
export const hasExtensionPermission = (extension: string, api: string): boolean =>
  runtime?.checkExtensionAPIPermission(extension, api) ?? false;

export const isExtensionAvailable = (extension: string): boolean =>
  hasExtensionPermission(extension, "ext.getExtension");

/** Writes a refusal into the console and hands the error back to be thrown. */
export function refuseExtension(
  extension: string,
  message: string,
  details: Readonly<Record<string, unknown>>,
): Error {
  const error = new Error(message);
  console.collapse("Extension", "greenBg", extension, "redPale", message, "red");
  for (const [name, detail] of Object.entries(details)) console.log(name, briefForLog(detail));
  console.log("extension", extension);
  console.log("error", error);
  console.groupEnd();
  return error;
}
