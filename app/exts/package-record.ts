/** The manifest of an extension, its state, its settings and its errors. */
import { isRecord } from "@/utils/is-record";
import pinyin from "@/utils/pinyin";
import { toFileAddress } from "@/utils/url-helper";
import { choicesOf, type ExtensionData, storableDataOf } from "./extension-data";
import {
  changeSettings,
  DATA_KEY,
  deleteSettings,
  type ExtensionSettings,
  readSettings,
  settingsKeyOf,
} from "./extension-settings";
import {
  type ExtensionPackage,
  type ExtensionType,
  ExtensionTypes,
  hasReservedName,
  initPkg,
  isExtensionType,
  localizedTextOf,
  nameOf,
  registeredNameOf,
  textOf,
} from "./package";
import { hasUnfinishedStart } from "./unfinished-starts";

export interface ExtensionError {
  /** The failing part, or "_". */
  readonly name: string;
  readonly error: unknown;
  /** In milliseconds. */
  readonly time: number;
}

export const BUILT_IN_MAIN_FILE = "BUILD-IN";

/** Names of the extensions whose code has run since the page was loaded. */
const startedNames = new Set<string>();

const ICON_PREFIX = /^(?:file:|https?:|icon-|mdi-|data:)/;

export class PackageRecord {
  readonly errors: ExtensionError[] = [];
  readonly pkg: ExtensionPackage;
  readonly type: ExtensionType;
  readonly name: string;
  data: ExtensionData;

  /** Extensions that can't start and stop while the client runs wait for its next start. */
  protected needsRestart = false;
  private savedChoices: ExtensionData;
  /** Names of the errors that are only about the current account. */
  private readonly accountErrors = new Set<string>();

  constructor(manifest: ExtensionPackage, data?: ExtensionData | null) {
    const { pkg, faults } = initPkg(manifest);
    this.pkg = pkg;
    this.type = isExtensionType(pkg.type) ? pkg.type : ExtensionTypes.plugin;
    this.name = registeredNameOf(pkg);
    for (const [name, message] of faults) this.addError(name, message);
    this.data = { ...data };
    Object.assign(this.data, this.selectChoices(readSettings(this.name)[DATA_KEY]));
    if (this.optional) this.data.disabled ??= pkg.enable === "0";
    // The user can't switch these off, so an old choice must not do it either.
    else if (this.isBuildInOrRemote) this.data.disabled = false;
    this.savedChoices = this.selectChoices(this.data);
  }

  /**
   * Records an error and writes it to the console. With a single argument, that is the error.
   *
   * @param replace removes the earlier error of that name
   */
  addError(error: unknown): void;
  addError(name: string, error: unknown, replace?: boolean): void;
  addError(...[first, second, replace = false]: [unknown, unknown?, boolean?]): void {
    const [name, error] = second === undefined ? ["_", first] : [String(first), second];
    if (replace) this.removeError(name);
    this.errors.push({ name, error, time: Date.now() });
    console.collapse(`Extension.${this.name}`, "redBg", name, "redPale");
    console.error(error);
    console.groupEnd();
  }

  /** Records an error that another account may not have, such as a refused call. */
  addAccountError(name: string, error: unknown): void {
    this.addError(name, error, true);
    this.accountErrors.add(name);
  }

  /** Another account can have other permissions, and must not read what hooks were called with. */
  forgetAccountErrors(): void {
    for (const name of this.accountErrors) this.removeError(name);
    this.accountErrors.clear();
  }

  protected removeError(name: string): void {
    const index = this.errors.findIndex((error) => error.name === name);
    if (index >= 0) this.errors.splice(index, 1);
  }

  get hasError(): boolean {
    return this.errors.length > 0;
  }

  /** Returns the errors of one part, one per line. */
  getError(name = "_"): string | null {
    const errors = this.errors.filter((error) => error.name === name);
    return errors.length > 0 ? errors.map(({ error }) => String(error)).join("\n") : null;
  }

  get displayName(): string {
    return localizedTextOf(this.pkg.displayName) ?? this.name;
  }

  get description(): string | undefined {
    return localizedTextOf(this.pkg.description);
  }

  get company(): string | undefined {
    return localizedTextOf(this.pkg.company);
  }

  /** Full spelling and initials of the display name. */
  get pinyinNames(): string {
    return pinyin(this.displayName);
  }

  get isTheme(): boolean {
    return this.type === ExtensionTypes.theme;
  }

  get isPlugin(): boolean {
    return this.type === ExtensionTypes.plugin;
  }

  get isApp(): boolean {
    return this.type === ExtensionTypes.app;
  }

  get buildIn(): Readonly<Record<string, unknown>> | undefined {
    return isRecord(this.pkg.buildIn) ? this.pkg.buildIn : undefined;
  }

  /** Whether the user may switch the extension off. */
  get optional(): boolean {
    return this.pkg.optional === "1";
  }

  get configurations(): readonly unknown[] {
    return Array.isArray(this.pkg.configurations) ? this.pkg.configurations : [];
  }

  get version(): string | undefined {
    return textOf(this.pkg.version);
  }

  get author(): unknown {
    return this.pkg.author;
  }

  get authorName(): string | undefined {
    return nameOf(this.pkg.author);
  }

  get publisher(): unknown {
    return this.pkg.publisher;
  }

  get publisherName(): string | undefined {
    return nameOf(this.pkg.publisher);
  }

  get license(): unknown {
    return this.pkg.license;
  }

  get homepage(): unknown {
    return this.pkg.homepage;
  }

  get keywords(): unknown {
    return this.pkg.keywords;
  }

  get engines(): unknown {
    return this.pkg.engines;
  }

  get repository(): unknown {
    return this.pkg.repository;
  }

  get bugs(): unknown {
    return this.pkg.bugs;
  }

  get category(): string | undefined {
    const own = textOf(this.pkg.category);
    if (own || !this.isBuildInOrRemote) return own;
    return this.isRemote ? "remote" : "buildIn";
  }

  /** Whether the code can start and stop while the client runs. */
  get hot(): boolean {
    return Boolean(this.pkg.hot);
  }

  /**
   * Whether the code can start while the client runs. Packages from the server and from developers'
   * folders always come after the start. If they aren't `hot`, they can start once in each page.
   */
  get canStartNow(): boolean {
    if (this.hot || this.buildIn) return true;
    return (this.isRemote || this.isDev) && !startedNames.has(this.name);
  }

  protected markStarted(): void {
    startedNames.add(this.name);
  }

  get usesPermissions(): readonly string[] {
    const { usesPermissions } = this.pkg;
    const names =
      typeof usesPermissions === "string" ? usesPermissions.split(",") : usesPermissions;
    if (!Array.isArray(names)) return [];
    return names.filter((name) => typeof name === "string").map((name) => name.trim());
  }

  get accentColor(): string | undefined {
    return textOf(this.pkg.accentColor) ?? "#f50057";
  }

  get icon(): string {
    return this.getIconPath(textOf(this.pkg.icon)) ?? "mdi-cube";
  }

  /** Returns the address of a picture in the package. Icon names and addresses stay unchanged. */
  getIconPath(icon: string): string;
  getIconPath(icon: string | undefined): string | undefined;
  getIconPath(icon: string | undefined): string | undefined {
    if (!icon || icon.length === 1 || ICON_PREFIX.test(icon)) return icon;
    return toFileAddress(this.getAbsolutePath(icon));
  }

  /**
   * Resolves a path in the package.
   *
   * @param suffix appended if the path has none, without the dot
   */
  getAbsolutePath(path: string, suffix?: string, base = this.localPath ?? ""): string {
    const whole = localAPI.pathIsAbsolute(path) ? path : localAPI.pathJoin(base, path);
    return suffix && !localAPI.pathExtname(whole) ? `${whole}.${suffix}` : whole;
  }

  get entryUrl(): string | undefined {
    return textOf(this.pkg.entryUrl);
  }

  /** Servers send it as a text or a number. */
  get entryID(): string | undefined {
    const { entryID } = this.pkg;
    return textOf(typeof entryID === "number" ? String(entryID) : entryID);
  }

  get serverData(): unknown {
    return this.data.serverData;
  }

  get download(): string | undefined {
    return textOf(this.pkg.download);
  }

  get md5(): string | undefined {
    return textOf(this.pkg.md5);
  }

  get isRemote(): boolean {
    return Boolean(this.data.remote);
  }

  get isBuildInOrRemote(): boolean {
    return this.isRemote || this.buildIn !== undefined;
  }

  get isRemoteLoaded(): boolean {
    return Boolean(this.data.remoteLoaded);
  }

  /** Before the download of a package, only the members of the server's list are known. */
  get isComplete(): boolean {
    return !this.isRemote || this.isRemoteLoaded;
  }

  get loadRemoteFailed(): boolean {
    return Boolean(this.data.loadRemoteFailed);
  }

  get remoteCachePath(): string | undefined {
    return this.data.remoteCachePath;
  }

  /** From 0 to 1. */
  get downloadProgress(): number {
    return this.isRemoteLoaded ? 1 : (this.data.downloadProgress ?? 0);
  }

  set downloadProgress(downloadProgress: number) {
    this.data.downloadProgress = downloadProgress;
  }

  setLoadRemoteResult(result: unknown, error?: unknown): void {
    this.data.loadRemoteFailed = !result;
    this.data.remoteLoaded = Boolean(result);
    if (error) this.addError("download", error);
  }

  get installTime(): number | undefined {
    return this.data.installTime;
  }

  set installTime(time: number) {
    this.data.installTime = time;
    this.data.updateTime = time;
  }

  get updateTime(): number | undefined {
    return this.data.updateTime;
  }

  set updateTime(time: number) {
    this.data.updateTime = time;
  }

  /** Error code of the reason for which the client keeps the extension off. */
  get offReason(): "EXT_NAME_RESERVED" | "EXT_START_UNFINISHED" | undefined {
    if (hasReservedName(this.pkg)) return "EXT_NAME_RESERVED";
    return hasUnfinishedStart(this) ? "EXT_START_UNFINISHED" : undefined;
  }

  get disabled(): boolean {
    return this.data.disabled === true || this.offReason !== undefined;
  }

  set disabled(disabled: boolean) {
    if (disabled !== this.disabled && this.hasModule && !this.canStartNow) this.needsRestart = true;
    this.data.disabled = disabled;
  }

  get localPath(): string | undefined {
    return this.data.localPath;
  }

  set localPath(path: string) {
    this.data.localPath = path;
  }

  get isDev(): boolean {
    return Boolean(this.data.isDev);
  }

  set isDev(isDev: boolean) {
    this.data.isDev = isDev;
  }

  /** The form in which installed extensions are stored. */
  get storeData(): { readonly data: ExtensionData; readonly pkg: ExtensionPackage } {
    return { data: storableDataOf(this.data), pkg: this.pkg };
  }

  /** Returns the times and choices that are saved on this computer. */
  private selectChoices(source: unknown): ExtensionData {
    const { disabled, ...others } = choicesOf(source);
    // Each account has its own choice about the company's extensions, in its own settings.
    return this.isRemote || disabled === undefined ? others : { ...others, disabled };
  }

  /**
   * Saves times and the user's choices. Only writes what has changed here, because other windows
   * save theirs, too.
   */
  saveData(): void {
    const choices = this.selectChoices(this.data);
    const changes = Object.entries(choices).filter(
      ([name, value]) => value !== Reflect.get(this.savedChoices, name),
    );
    const stored = choicesOf(this.config[DATA_KEY]);
    this.setConfig(DATA_KEY, { ...stored, ...Object.fromEntries(changes) });
    this.savedChoices = choices;
  }

  get configStoreName(): string {
    return settingsKeyOf(this.name);
  }

  get config(): ExtensionSettings {
    return readSettings(this.name);
  }

  getConfig(): ExtensionSettings;
  getConfig(key: string): unknown;
  getConfig(key?: string): unknown {
    return key === undefined ? this.config : this.config[key];
  }

  setConfig(key: string | ExtensionSettings, value?: unknown): void {
    changeSettings(this.name, isRecord(key) ? key : { [key]: value });
  }

  /** Deletes all settings, for an extension that is being uninstalled. */
  deleteConfig(): void {
    deleteSettings(this.name);
  }

  /** Path of the code, or "BUILD-IN" for code that is part of the client. */
  get mainFile(): string | undefined {
    if (this.buildIn?.module) return BUILT_IN_MAIN_FILE;
    const main = textOf(this.pkg.main);
    // Without a folder, the path would lead to any file of this computer.
    if (this.isRemote && !this.localPath) return undefined;
    return main && this.getAbsolutePath(main);
  }

  get hasModule(): boolean {
    return this.mainFile !== undefined;
  }

  /** Whether anything of the package runs as code, so that the user must agree to install it. */
  get hasOwnCode(): boolean {
    return this.hasModule;
  }
}
