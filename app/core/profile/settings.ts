/**
 * The settings of an account. They are saved with the user and synchronised with the copy on the
 * chat server, which all clients of the account share.
 */
import config from "@/config";
import { DelayAction } from "@/utils/delay-action";
import { isRecord } from "@/utils/is-record";
import { md5 } from "@/utils/md5";
import { type DefaultUserConfig, defaultUserConfig, type SettingKey } from "./user-default-config";

export type SettingValues = Record<string, unknown>;

const VERSION = defaultUserConfig.version;
/**
 * Key for the names of settings that haven't been uploaded yet, so that they are uploaded after a
 * restart.
 */
const UNSENT_KEYS = "local.unsentKeys";

const NOTICE_DELAY = 100;
const UPLOAD_DELAY = 5000;

const isTemporary = (key: string): boolean => key.startsWith("temp.");
const staysHere = (key: string): boolean => key.startsWith("local.") || isTemporary(key);

/** Null counts as missing. */
const pick = (values: SettingValues, accept: (key: string) => boolean): SettingValues =>
  Object.fromEntries(Object.entries(values).filter(([key, value]) => value != null && accept(key)));

/** Callers may modify a returned object and set it again, so an object always counts as changed. */
const isChange = (held: unknown, value: unknown): boolean =>
  held !== value || (typeof value === "object" && value !== null);

/** Copies the defaults, so that changes to the values don't modify them. */
const createDefaults = (): SettingValues => structuredClone(defaultUserConfig);

/** An upload of settings to the server. */
export interface SettingsUpload {
  readonly settings: SettingValues;
  /** Called when the server has saved the settings. Later changes to them remain unsent. */
  confirm(): void;
}

export class Settings {
  static readonly DEFAULT = defaultUserConfig;

  onChange?: (changes: SettingValues, settings: this) => void;
  onRequestUpload?: (changes: SettingValues, settings: this) => void;

  private values: SettingValues = {};
  private lastChanges: SettingValues = {};
  /** Keys that haven't been uploaded yet, with the number of their latest change. */
  private readonly unsent = new Map<string, number>();
  /** Unsent keys that weren't changed by the user. The server's values take precedence. */
  private readonly yielding = new Set<string>();
  private changeCount = 0;
  private isLastChangeSilent = true;
  private knownHash: string | undefined;
  private readonly noticeTask = new DelayAction(() => this.tellChanges(), NOTICE_DELAY);
  private readonly uploadTask = new DelayAction(() => this.requestUpload(), UPLOAD_DELAY);

  constructor(stored?: unknown) {
    this.restore(stored);
  }

  /** Loads saved settings without counting them as changes. */
  restore(stored: unknown): void {
    const own = isRecord(stored) && stored.version === VERSION ? stored : {};
    const given = structuredClone({ ...config.system.defaultConfig, ...own });
    const changed = pick(this.values, (key) => isTemporary(key) || this.unsent.has(key));
    this.values = { ...createDefaults(), ...pick(given, () => true), ...changed };
    this.knownHash = undefined;
    const unsentKeys = own[UNSENT_KEYS];
    for (const key of Array.isArray(unsentKeys) ? unsentKeys : []) this.unsent.set(String(key), 0);
  }

  get<Key extends keyof DefaultUserConfig>(key: Key): DefaultUserConfig[Key];
  get<Value>(key: string, fallback: Value): Value;
  get(key: SettingKey, fallback?: unknown): unknown;
  get(key: string, fallback?: unknown): unknown {
    const held = Object.hasOwn(this.values, key) ? this.values[key] : undefined;
    if (held !== undefined) return held;
    if (fallback !== undefined) return fallback;
    return Object.hasOwn(defaultUserConfig, key) ? Reflect.get(defaultUserConfig, key) : undefined;
  }

  /** Silent changes are saved and reported to listeners, but not uploaded. */
  set<Key extends keyof DefaultUserConfig>(
    key: Key,
    value: DefaultUserConfig[Key],
    silent?: boolean,
  ): void;
  set(key: string, value: unknown, silent?: boolean): void;
  set(values: Readonly<SettingValues>, ignored?: unknown, silent?: boolean): void;
  set(keyOrValues: string | Readonly<SettingValues>, value?: unknown, silent = false): void {
    const isSingle = typeof keyOrValues === "string";
    const given = isSingle ? { [keyOrValues]: value } : keyOrValues;
    const changes = this.differing(given);
    const names = Object.keys(changes);
    if (names.length === 0) return;
    this.changeCount += 1;
    for (const name of names) {
      if (!staysHere(name)) this.unsent.set(name, this.changeCount);
      this.yielding.delete(name);
    }
    this.record(changes, silent || (isSingle && staysHere(keyOrValues)));
  }

  /**
   * Sets a value that the user hasn't chosen. A value chosen on another device takes precedence.
   */
  complete<Key extends keyof DefaultUserConfig>(key: Key, value: DefaultUserConfig[Key]): void {
    const isChosen = this.isChosen(key);
    this.set(key, value);
    if (isChosen) return;
    this.yielding.add(key);
    this.keepUnsentKeys();
  }

  /** Replaces all settings by the defaults and the given values. */
  reset(values: Readonly<SettingValues> = {}): void {
    this.values = { ...createDefaults(), ...values };
    this.record(this.values, true);
  }

  /** Settings that are saved on this computer. */
  plain(): SettingValues {
    return pick(this.values, (key) => !isTemporary(key));
  }

  /** Settings that haven't been uploaded yet. */
  get newChanges(): SettingValues {
    return pick(this.values, (key) => this.unsent.has(key));
  }

  /** Returns the settings for the server, or null if there are none. */
  exportCloud(onlyChanges = false): SettingValues | null {
    const copy = pick(onlyChanges ? this.newChanges : this.values, (key) => !staysHere(key));
    if (Object.keys(copy).length === 0) return null;
    if (onlyChanges) return copy;
    this.knownHash = md5(JSON.stringify(copy));
    return { ...copy, hash: this.knownHash };
  }

  get hash(): string {
    if (this.knownHash === undefined) this.exportCloud();
    return this.knownHash ?? "";
  }

  prepareUpload(onlyChanges: boolean): SettingsUpload | null {
    const settings = this.exportCloud(onlyChanges);
    if (!settings) return null;
    const sent = new Map(this.unsent);
    return {
      settings,
      confirm: () => {
        for (const [key, change] of sent) {
          if (this.unsent.get(key) === change) this.unsent.delete(key);
        }
        this.keepUnsentKeys();
      },
    };
  }

  /**
   * Applies the server's settings. Unsent changes and local settings are kept, unless the server
   * requests a reset.
   */
  applyServerCopy(copy: Readonly<SettingValues>): void {
    const { hash, reset, version: _, ...others } = copy;
    if (hash !== undefined && hash === this.hash) return;
    if (reset) {
      this.unsent.clear();
      this.reset();
      return;
    }
    const news = pick(others, (key) => !staysHere(key) && !this.isChosen(key));
    for (const key of Object.keys(news)) this.unsent.delete(key);
    const isNewer = Number(copy.lastChangeTime) > this.get("lastChangeTime");
    if (isNewer) {
      const kept = pick(this.values, (key) => staysHere(key) || this.unsent.has(key));
      this.values = { ...createDefaults(), ...news, ...kept };
    }
    const changes = isNewer ? this.values : this.differing(news);
    if (Object.keys(changes).length > 0) this.record(changes);
  }

  /** Returns whether the user has changed the setting and it hasn't been uploaded yet. */
  private isChosen(key: string): boolean {
    return this.unsent.has(key) && !this.yielding.has(key);
  }

  private differing(values: Readonly<SettingValues>): SettingValues {
    return Object.fromEntries(
      Object.entries(values).filter(([key, value]) => isChange(this.values[key], value)),
    );
  }

  private record(changes: SettingValues, silent = this.isLastChangeSilent): void {
    Object.assign(this.values, changes, { lastChangeTime: Date.now() });
    this.isLastChangeSilent = silent;
    this.knownHash = undefined;
    this.keepUnsentKeys();
    Object.assign(this.lastChanges, changes);
    this.noticeTask.do();
  }

  /** Stores the names of the unsent keys. They are saved with the next change event. */
  private keepUnsentKeys(): void {
    const keys = [...this.unsent.keys()].filter((key) => this.isChosen(key));
    const held = this.values[UNSENT_KEYS];
    if (keys.length === 0 && held === undefined) return;
    if (Array.isArray(held) && held.join("\n") === keys.join("\n")) return;
    this.values[UNSENT_KEYS] = keys;
    this.lastChanges[UNSENT_KEYS] = keys;
    this.noticeTask.do();
  }

  private tellChanges(): void {
    const changes = this.lastChanges;
    this.lastChanges = {};
    if (!this.isLastChangeSilent && this.unsent.size > 0) this.uploadTask.do();
    this.isLastChangeSilent = true;
    this.onChange?.(changes, this);
  }

  private requestUpload(): void {
    this.onRequestUpload?.(this.newChanges, this);
  }
}
