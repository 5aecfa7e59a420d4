/**
 * The part of the extension runtime that core modules use. The runtime is loaded later, and not in
 * all windows. Operations for extensions are queued until then.
 */
import "./console-style";
import { briefForLog } from "./log-brief";

export interface ExtensionAPI {
  /** Dotted name, such as "im.sendTextMessage". */
  readonly name: string;
  /** "host" entries have no value; they only define the level of a permission. */
  readonly type?: "lib" | "data" | "func" | "host" | "component";
  /** Required permission level, from 0 (all extensions) to 7. */
  readonly level?: number | string;
  /** Called with the calling extension as `this`. */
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
  /** Adds the extension's label and icon to a menu item. */
  formatContextMenuItem?<Item extends object>(item: Item): Item;
  readonly available?: boolean;
  /** Requests the address under which the user can open a page of the app. */
  getEntryUrl?(page: string, options: { readonly disposition: string }): Promise<unknown>;
}

/** The extension that a preview card comes from. */
export interface UrlProvider {
  readonly icon: string;
  readonly name: string;
  readonly label: string;
  /** A command link to the extension's details. */
  readonly url: string;
}

/** Opens web addresses in its own way, or provides their preview cards. */
export interface UrlInspector {
  /** Returns true or false if it has handled the address, or another address to open instead. */
  open?(url: string): unknown;
  getUrl?(url: string): string | PromiseLike<string>;
  /** Creates the card without fetching the page. */
  readonly noMeta?: boolean;
  inspect?(...facts: readonly unknown[]): unknown;
  readonly provider?: string | UrlProvider;
}

export interface ExtensionRuntime {
  /** Starts the extensions of a main window once the language is loaded. */
  loadModules?(langLoaded: Promise<void>): Promise<unknown>;
  getUrlOpener?(url: string, element?: Element | null): UrlInspector | null | undefined;
  getUrlInspector?(url: string): UrlInspector | null | undefined;
  /** Returns the sender of a notification if an extension declares it. */
  getNotificationSender?(sender: unknown): Readonly<Record<string, unknown>> | undefined;
  registerExtensionAPI(apis: ExtensionAPI | readonly ExtensionAPI[]): void;
  checkExtensionAPIPermission(extension: string | ExtensionRecord, api: string): boolean;
  /** Applies the states that another client of the account has set; true means disabled. */
  applyExtensionStates?(states: Readonly<Record<string, boolean>>): void;
  readonly exts: { getExt(name: string): ExtensionRecord | null | undefined };
}

const waiting: ExtensionAPI[] = [];
let runtime: ExtensionRuntime | undefined;

function register(api: ExtensionAPI): void {
  try {
    runtime?.registerExtensionAPI(api);
  } catch (error) {
    // The name already exists, for example after an operation was removed and added again.
    console.error(error);
  }
}

/** Registers an operation for extensions, immediately or once the runtime is available. */
export function registerExtensionAPI(api: ExtensionAPI): void {
  if (runtime) register(api);
  else waiting.push(api);
}

/** Called by the extension runtime when it can register operations and check permissions. */
export function connectExtensionRuntime(connected: ExtensionRuntime): void {
  runtime = connected;
  for (const api of waiting.splice(0)) register(api);
}

export const getExtensionRuntime = (): ExtensionRuntime | undefined => runtime;

/** Always false without a runtime. */
export const hasExtensionPermission = (extension: string, api: string): boolean =>
  runtime?.checkExtensionAPIPermission(extension, api) ?? false;

export const isExtensionAvailable = (extension: string): boolean =>
  hasExtensionPermission(extension, "ext.getExtension");

/**
 * Returns the address of an app's page for the current user, to be shown as a card. Without the app, this
 * is the page's own address.
 */
export async function getCardEntryUrl(app: string, page: string): Promise<string> {
  const extension = runtime?.exts.getExt(app);
  if (!extension?.available || !extension.getEntryUrl) return page;
  return String((await extension.getEntryUrl(page, { disposition: "card" })) || "");
}

/** Logs a refused call and returns the error to throw. */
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
