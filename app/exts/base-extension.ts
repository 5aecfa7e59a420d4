/** The record of an extension: what its package says, and its running code. */
import { isDividerItem } from "@/core/context-menu/items";
import type { User } from "@/core/profile/user";
import type { UrlInspector } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import { briefForLog } from "@/utils/log-brief";
import { isPromise } from "@/utils/promise";
import {
  createProxyHandler,
  createProxyPropertiesMap,
  createView,
  type ProxyPropertiesMap,
} from "@/utils/proxy-helper";
import { type MatchRule, matchScore } from "@/utils/search-score";
import { formatString } from "@/utils/string-helper";
import { toFileAddress } from "@/utils/url-helper";
import { codeChanges } from "./code-changes";
import { type ExtensionSettings, withoutData } from "./extension-settings";
import { type CheckedExtension, type EntryUrlOptions, getExtsRuntime } from "./exts-runtime";
import {
  commandsOf,
  findInspector,
  type InspectorKind,
  menuCreatorsOf,
  methodOf,
  moduleOf,
} from "./module-members";
import { localizedTextOf, textOf } from "./package";

import { BUILT_IN_MAIN_FILE, PackageRecord } from "./package-record";
import { noteStart } from "./unfinished-starts";

export { ExtensionTypes } from "./package";

export interface NotificationSender {
  readonly avatar?: string;
  readonly [member: string]: unknown;
}

const LOAD_ERROR = "loadModule()";
/** Loading blocks the window. Longer times are reported to the extension's developer. */
const LONG_LOAD = 100;

const AVATAR_PREFIX = /^(?:https?:|file:|data:)/;

const MATCH_RULES: readonly MatchRule[] = [
  { name: "name", equal: 100, include: 50 },
  { name: "displayName", equal: 100, include: 50 },
  { name: "pinyinNames", equal: 50, include: 25 },
  { name: "description", include: 25 },
  { name: "keywords", equal: 50, include: 10, array: true },
  { name: "type", equal: 100, prefix: "#" },
  { name: "authorName", equal: 100, prefix: "@" },
  { name: "publisherName", equal: 100, prefix: "@" },
  { name: "homepage", include: 25 },
];

/** What extension code can read and call. */
export const extensionProperties = createProxyPropertiesMap<Extension>([
  "name",
  "displayName",
  "type",
  "isTheme",
  "isApp",
  "isPlugin",
  "accentColor",
  { name: "icon", get: ({ pkg }) => pkg.icon },
  "description",
  "version",
  "author",
  "publisher",
  "category",
  "company",
  "homepage",
  "keywords",
  "repository",
  "bugs",
  "installTime",
  "updateTime",
  "hot",
  "serverData",
  "isRemote",
  "isDev",
  {
    name: "getConfig",
    func: (extension, key?: string) => {
      const settings = withoutData(extension.config);
      return key === undefined ? settings : settings[key];
    },
  },
  {
    name: "setConfig",
    func: (extension, key: string | ExtensionSettings, value?: unknown) =>
      extension.setConfig(withoutData(isRecord(key) ? key : { [key]: value })),
  },
  {
    name: "getUserConfig",
    func: (extension, key?: string, fallback?: unknown) => extension.getUserConfig(key, fallback),
  },
  {
    name: "setUserConfig",
    func: (extension, key: string | ExtensionSettings, value?: unknown) =>
      extension.setUserConfig(key, value),
  },
  {
    name: "getAbsolutePath",
    func: (extension, path: string, suffix?: string) => extension.getAbsolutePath(path, suffix),
  },
]);

const describeError = (error: unknown): string =>
  error instanceof Error ? `${error.message}\n${error.stack ?? ""}` : String(error);

/** Arguments can be records with hundreds of members, and contain secrets. */
const describeArguments = (args: readonly unknown[]): string =>
  args.map((arg) => JSON.stringify(briefForLog(arg))).join(", ");

export class Extension extends PackageRecord implements CheckedExtension {
  static readonly PROXY_PROPERTIES: ProxyPropertiesMap<never> = extensionProperties;
  static readonly PROXY_HANDLER: ProxyHandler<Extension> = createProxyHandler(extensionProperties);
  /** The current user. */
  static user: User | null = null;

  /** Time that the last load of the code took, in milliseconds. */
  loadTime: number | undefined;
  isModuleLoaded = false;
  isAttached = false;

  private loadedModule: object | undefined;
  private isLoading = false;
  private commandNames: unknown[] = [];
  private menuCreatorIds: unknown[] = [];
  private view: object | undefined;

  get proxyHandler(): ProxyHandler<this> {
    return Extension.PROXY_HANDLER;
  }

  get proxy(): object {
    this.view ??= createView(this, this.proxyHandler);
    return this.view;
  }

  get needRestart(): boolean {
    if (this.needsRestart) return true;
    const isWaiting = !this.disabled && this.hasModule && !this.isModuleLoaded;
    return isWaiting && !this.canStartNow;
  }

  /** Whether the extension's code may run and use the API. */
  get available(): boolean {
    if (this.disabled) return false;
    return this.isLoading || (!this.needRestart && this.isComplete);
  }

  get hasServerEntry(): boolean {
    return Boolean(this.entryID || this.pkg.entry || this.hasModuleMethod("getEntryUrl"));
  }

  /** Returns the address of the extension's page on the server. */
  async getEntryUrl(referer = "", options: EntryUrlOptions = {}): Promise<string | undefined> {
    const getEntryVisitUrl = getExtsRuntime()?.getEntryVisitUrl;
    if (!getEntryVisitUrl) return this.entryUrl;
    return (await getEntryVisitUrl(options.entryID || this, referer)) || undefined;
  }

  /** Returns a setting that the user has on all devices, or all of them without a key. */
  getUserConfig(key?: string, fallback?: unknown): unknown {
    const { user } = Extension;
    if (user) return user.config.getForExtension(this.name, key, fallback);
    this.warnWithoutUser();
    return fallback;
  }

  setUserConfig(key: string | ExtensionSettings, value?: unknown): void {
    const { user } = Extension;
    if (user) user.config.setForExtension(this.name, key, value);
    else this.warnWithoutUser();
  }

  private warnWithoutUser(): void {
    console.warn(
      "Cannot set user config for the extension, because current user is not logged.",
      this.name,
    );
  }

  hasPermission(api: string): boolean {
    if (this.buildIn) return true;
    return getExtsRuntime()?.checkExtensionAPIPermission(this, api) ?? false;
  }

  private checkEnabled(): boolean {
    if (this.disabled) console.warn("The extension has been disabled.", this.name);
    return !this.disabled;
  }

  /** Runs the extension's code and registers its commands and menus. */
  loadModule(): object | null | undefined {
    if (!this.checkEnabled()) return null;
    const { mainFile } = this;
    // While the code runs, it can ask for its own module.
    if (!mainFile || this.isLoading) return this.loadedModule;
    const start = performance.now();
    this.removeError(LOAD_ERROR);
    this.isLoading = true;
    this.markStarted();
    noteStart(this);
    try {
      this.loadedModule = this.evaluate(mainFile);
      this.tryCallModuleMethod("onAttach", this.proxy);
      this.registerOperations(this.loadedModule);
    } finally {
      this.isLoading = false;
    }
    this.isModuleLoaded = true;
    codeChanges.call(this);
    this.reportLoad(performance.now() - start);
    return this.loadedModule;
  }

  private evaluate(mainFile: string): object {
    if (mainFile === BUILT_IN_MAIN_FILE) return moduleOf(this.buildIn?.module);
    try {
      const runtime = getExtsRuntime();
      if (!runtime) throw new Error("This window runs no extensions.");
      const module = moduleOf(runtime.evalCodeFromFile(this.name, mainFile));
      if (this.hot && Reflect.get(module, "replaceViews")) {
        this.addError("module.replaceViews", "ReplaceViews not work on hot mode.", true);
      }
      return module;
    } catch (error) {
      const message = `Some errors occurred while loading the module:\n${describeError(error)}`;
      this.addError(LOAD_ERROR, message);
      return {};
    }
  }

  private reportLoad(time: number): void {
    this.loadTime = time;
    const isLong = time > LONG_LOAD;
    const shown = `${time.toFixed(1)}ms`;
    console.color("Extension", "greenBg", this.name, "greenPale", shown, isLong ? "red" : "green");
    // A failure to load is more important.
    if (!isLong || this.getError(LOAD_ERROR)) return;
    this.addError(LOAD_ERROR, `It takes more than 100ms(${shown}) to load the module.`);
  }

  /** Calls the API for this extension. Returns undefined if that fails. */
  private tryCallAPI(api: string, ...args: readonly unknown[]): unknown {
    try {
      return getExtsRuntime()?.callExtensionAPI(this.name, api, ...args);
    } catch {
      // The runtime has recorded the reason as an error of this extension.
      return undefined;
    }
  }

  private registerOperations(module: object): void {
    for (const { name, func, context } of commandsOf(module)) {
      this.tryCallAPI("commander.registerCommand", name, func, context);
      this.commandNames.push(name);
    }
    for (const { match, contextName, create, items } of menuCreatorsOf(module)) {
      const [target, source] = [match ?? contextName, create ?? items];
      const ids = this.tryCallAPI("contextmenu.addContextMenuCreator", target, source);
      if (ids !== undefined) this.menuCreatorIds.push(...[ids].flat());
    }
  }

  /** Loads the code of an enabled extension. Returns whether it has been loaded now. */
  attach(): boolean {
    if (this.disabled || this.isModuleLoaded || !this.hasModule) return false;
    this.loadModule();
    this.isAttached = true;
    return true;
  }

  /** Like `attach`, but while the client is running. Does nothing if that needs a restart. */
  hotAttach(): boolean {
    if (!this.canStartNow || !this.attach()) return false;
    this.catchUp();
    return true;
  }

  /** Notifies code that starts after the client of what it has missed. */
  catchUp(): void {
    this.tryCallModuleMethod("onReady", this.proxy);
    if (Extension.user) this.tryCallModuleMethod("onUserLogin", Extension.user.proxy);
  }

  /** Stops the extension's code and removes what it has registered. */
  detach(): void {
    for (const id of this.menuCreatorIds.splice(0)) {
      this.tryCallAPI("contextmenu.removeContextMenuCreator", id);
    }
    for (const name of this.commandNames.splice(0)) {
      this.tryCallAPI("commander.unregisterCommand", name);
    }
    this.tryCallModuleMethod("onDetach", this.proxy);
    codeChanges.call(this);
    this.loadedModule = undefined;
    this.isModuleLoaded = false;
    this.isAttached = false;
  }

  /** The extension's code. Loads it if necessary. */
  get module(): object | false | null | undefined {
    if (!this.checkEnabled()) return false;
    return this.loadedModule ?? this.loadModule();
  }

  /** Reads a member of the loaded code that needs a permission. */
  protected getModuleMember(name: string): unknown {
    const { module } = this;
    const member: unknown = module ? Reflect.get(module, name) : undefined;
    return member !== undefined && this.hasPermission(`ext.${name}`) ? member : undefined;
  }

  get hasReplaceViews(): boolean {
    return Boolean(this.loadedModule && Reflect.get(this.loadedModule, "replaceViews"));
  }

  /** Views that replace those of the client, by name. */
  get replaceViews(): unknown {
    return this.getModuleMember("replaceViews");
  }

  /** Never loads the code. */
  hasModuleMethod(name: string): boolean {
    return !this.disabled && methodOf(this.loadedModule, name) !== undefined;
  }

  /** Calls a method of the extension's code. Errors are recorded, not thrown. */
  callModuleMethod(name: string, ...args: readonly unknown[]): unknown {
    if (!this.checkEnabled()) return undefined;
    const errorName = `module.${name}()`;
    if (!this.hasPermission(`ext.${name}`)) {
      const message = `The extension has not permission to call module method "${name}".`;
      // Some methods are called for each message. One report is enough.
      if (this.getError(errorName) !== message) this.addAccountError(errorName, message);
      return undefined;
    }
    const recordFailure = (error: unknown): void => {
      const call = `.${name}(${describeArguments(args)})`;
      const message = `Some errors occurred while call module method "${call}":`;
      this.addAccountError(errorName, `${message}\n${describeError(error)}`);
    };
    try {
      const result = methodOf(this.loadedModule, name)?.(this.proxy, args);
      // Nobody waits for most hooks.
      if (isPromise(result)) result.then(undefined, recordFailure);
      return result;
    } catch (error) {
      recordFailure(error);
      return undefined;
    }
  }

  /** Like `callModuleMethod`, but does nothing if the method is missing. */
  tryCallModuleMethod(name: string, ...args: readonly unknown[]): unknown {
    return this.hasModuleMethod(name) ? this.callModuleMethod(name, ...args) : undefined;
  }

  /** Returns the extension's handler for a web address. */
  getUrlInspector(url: string, kind: InspectorKind = "inspect"): UrlInspector | null {
    if (!this.checkEnabled() || !this.hasPermission("ext.urlInspectors")) return null;
    const { module } = this;
    try {
      const inspector = module ? findInspector(module, url, kind) : undefined;
      if (!inspector) return null;
      if (!inspector.provider) Reflect.set(inspector, "provider", this.urlProvider);
      return inspector;
    } catch (error) {
      console.error("Get url inspectors error: ", error);
      return null;
    }
  }

  private get urlProvider(): NonNullable<UrlInspector["provider"]> {
    const { icon, name, displayName } = this;
    const url = `!showExtensionDialog/${encodeURIComponent(name)}`;
    return { icon, name, label: displayName, url };
  }

  getUrlOpener(url: string): UrlInspector | null {
    return this.getUrlInspector(url, "open");
  }

  /** Senders of notifications that the extension declares, by id. */
  get notificationSenders(): Readonly<Record<string, NotificationSender>> {
    const declared: unknown =
      (this.loadedModule && Reflect.get(this.loadedModule, "notificationSenders")) ??
      this.pkg.notificationSenders;
    const senders = Object.entries(isRecord(declared) ? declared : {}).flatMap(([id, sender]) =>
      isRecord(sender) ? [[id, this.withAvatar(sender)] as const] : [],
    );
    return Object.fromEntries(senders);
  }

  private withAvatar(sender: Record<string, unknown>): NotificationSender {
    const avatar = textOf(sender.avatar);
    if (!avatar || AVATAR_PREFIX.test(avatar)) return { ...sender, avatar };
    return { ...sender, avatar: toFileAddress(this.getAbsolutePath(avatar)) };
  }

  /** Adds the declared members to a sender. Returns null if the extension doesn't declare it. */
  getNotificationSender(idOrSender: string | { id: string }): NotificationSender | null {
    const sender = typeof idOrSender === "string" ? { id: idOrSender } : idOrSender;
    const { notificationSenders } = this;
    if (!Object.hasOwn(notificationSenders, sender.id)) return null;
    return Object.assign(sender, notificationSenders[sender.id]);
  }

  /** Adds the extension's name and icon to an item that its code has created. */
  formatContextMenuItem<Item extends object>(item: Item): Item {
    const copy = { ...item };
    if (isDividerItem(item)) return copy;
    const { url, label, icon, noLabelPrefix } = Object.fromEntries(Object.entries(item));
    const names = { EXTENSION: `extension.${this.name}`, NAME: this.name };
    const address = typeof url === "string" ? formatString(url, names) : url;
    const text = localizedTextOf(label) ?? String(address ?? "");
    const prefixed = noLabelPrefix ? text : `${this.displayName}: ${text}`;
    Reflect.deleteProperty(copy, "noLabelPrefix");
    return Object.assign(copy, address !== undefined && { url: address }, {
      label: text.startsWith("!") ? text.slice(1) : prefixed,
      icon: icon || this.icon,
    });
  }

  /** Scores the extension for search words in lower case. 0 means no match. */
  getMatchScore(words: readonly string[]): number {
    return matchScore(MATCH_RULES, this, words);
  }
}

Object.assign(globalThis, { $Extension: Extension });

export default Extension;
