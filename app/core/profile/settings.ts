/**
 * The settings of one account: held here, stored with the user, and kept in step with the copy on
 * the chat server that all clients of the account share.
 */
import config from "@/config";
import { DelayAction } from "@/utils/delay-action";
import { isRecord } from "@/utils/is-record";
import { md5 } from "@/utils/md5";
import { type DefaultUserConfig, defaultUserConfig } from "./user-default-config";

export type SettingValues = Record<string, unknown>;

const VERSION = defaultUserConfig.version;
/** Names of the keys that the server doesn't have yet, for the time after a restart. */
const UNSENT_KEYS = "local.unsentKeys";

const NOTICE_DELAY = 100;
const UPLOAD_DELAY = 5000;

const isTemporary = (key: string): boolean => key.startsWith("temp.");
const staysHere = (key: string): boolean => key.startsWith("local.") || isTemporary(key);

const pick = (values: SettingValues, accept: (key: string) => boolean): SettingValues =>
  Object.fromEntries(
    Object.entries(values).filter(([key, value]) => value !== undefined && accept(key)),
  );

/** Callers change a held object and set it back, which counts as a change. */
const isChange = (held: unknown, value: unknown): boolean =>
  held !== value || (typeof value === "object" && value !== null);

/** A copy of the defaults, so that nobody's change alters them. */
const createDefaults = (): SettingValues => structuredClone(defaultUserConfig);

/** Settings on their way to the server. */
export interface SettingsUpload {
  readonly settings: SettingValues;
  /** Called once the server has them: what has changed again since then is still to be sent. */
  confirm(): void;
}

export class Settings {
  static readonly DEFAULT = defaultUserConfig;

  onChange?: (changes: SettingValues, settings: this) => void;
  onRequestUpload?: (changes: SettingValues, settings: this) => void;

  private values: SettingValues = {};
  private lastChanges: SettingValues = {};
  /** The unsent keys, each with the number of its latest change. */
  private readonly unsent = new Map<string, number>();
  /** Keys that nobody but the program has changed: the server's value wins over them. */
  private readonly yielding = new Set<string>();
  private changeCount = 0;
  private isLastChangeSilent = true;
  private knownHash: string | undefined;
  private readonly noticeTask = new DelayAction(() => this.tellChanges(), NOTICE_DELAY);
  private readonly uploadTask = new DelayAction(() => this.requestUpload(), UPLOAD_DELAY);

  constructor(stored?: unknown) {
    this.restore(stored);
  }

  /** Begins with what was stored of this account, which is no change. */
  restore(stored: unknown): void {
    const own = isRecord(stored) && stored.version === VERSION ? stored : {};
    const given = structuredClone({ ...config.system.defaultConfig, ...own });
    const changed = pick(this.values, (key) => isTemporary(key) || this.unsent.has(key));
    this.values = { ...createDefaults(), ...given, ...changed };
    this.knownHash = undefined;
    const unsentKeys = own[UNSENT_KEYS];
    for (const key of Array.isArray(unsentKeys) ? unsentKeys : []) this.unsent.set(String(key), 0);
  }

  get<Key extends keyof DefaultUserConfig>(key: Key): DefaultUserConfig[Key];
  get<Value>(key: string, fallback: Value): Value;
  get(key: string, fallback?: unknown): unknown;
  get(key: string, fallback?: unknown): unknown {
    const held = Object.hasOwn(this.values, key) ? this.values[key] : undefined;
    if (held !== undefined) return held;
    if (fallback !== undefined) return fallback;
    return Object.hasOwn(defaultUserConfig, key) ? Reflect.get(defaultUserConfig, key) : undefined;
  }

  /** A silent change is kept and told, but asks for no upload. */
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

  /** Sets what the user has not chosen: what they have chosen on another machine wins over it. */
  complete<Key extends keyof DefaultUserConfig>(key: Key, value: DefaultUserConfig[Key]): void {
    const isChosen = this.isChosen(key);
    this.set(key, value);
    if (isChosen) return;
    this.yielding.add(key);
    this.keepUnsentKeys();
  }

  /** Back to the defaults, with these values over them; everything held before is gone. */
  reset(values: Readonly<SettingValues> = {}): void {
    this.values = { ...createDefaults(), ...values };
    this.record(this.values, true);
  }

  /** What is stored on this machine. */
  plain(): SettingValues {
    return pick(this.values, (key) => !isTemporary(key));
  }

  /** What the server doesn't have yet. */
  get newChanges(): SettingValues {
    return pick(this.values, (key) => this.unsent.has(key));
  }

  /** The copy for the server; null when there is nothing to tell it. */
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
   * Takes over what the server has. What is still to be sent there wins, and what belongs to this
   * machine stays, unless the server wants everything forgotten.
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

  /** By the user, and the server doesn't know it yet. */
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

  /** Saved with the next notice. */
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
