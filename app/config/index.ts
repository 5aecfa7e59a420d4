/** The application's default settings. Keys are flat: "app.name" is a single key. */
import { isNotEmptyString } from "@/utils/check-empty";
import lang from "./lang.json";
import { type Manifest, pkg } from "./manifest";
import media from "./media.json";
import system from "./system.json";
import ui from "./ui.json";

export interface SystemConfig
  extends Omit<typeof system, "permissions" | "localExtensions.enabled"> {
  /** Extension permissions granted by this installation; null grants all. */
  permissions: readonly string[] | null;
  "localExtensions.enabled": boolean | string;
  specialVersion?: string;
  /** Path of the language files, with "{0}" for the language's name. */
  langFilePathFormat?: string;
  /** Public key that verifies updates. Without it, the application doesn't update itself. */
  "updater.publicKey"?: string;
  /**
   * Default user settings. They override the built-in ones, and stored user settings override them.
   */
  defaultConfig?: Record<string, unknown>;
}

export type MediaConfig = typeof media & { [imagePath: `image.path.${string}`]: string };

export type CodeLanguage = string | { label: string; value: string };

/** Initial values of the login form. */
export interface DefaultUser {
  server?: string;
  account?: string;
  password?: string;
  token?: string;
  authKey?: string;
  ldap?: boolean;
  rememberMe?: boolean;
  autoLogin?: boolean;
  showServerInput?: boolean;
  lock?: boolean;
}

export interface UIConfig
  extends Omit<
    typeof ui,
    | "app.showPoweredBy"
    | "chat.bulletinNotificationCondition"
    | "chat.sendCode.langs"
    | "defaultUser"
  > {
  "app.showPoweredBy": boolean | "auto" | (string & {});
  "chat.bulletinNotificationCondition": unknown;
  "chat.sendCode.langs": readonly CodeLanguage[];
  defaultUser: DefaultUser | null;
  defaultLang?: string;
  /** Text shown in the about dialog. */
  about?: string;
  "chat.hideMessageTipPopover"?: boolean;
}

export interface OfferedLanguage {
  readonly name: string;
  /** The language's name in the language itself. */
  readonly label: string;
  /** The language's name in other languages. */
  readonly labels?: Readonly<Record<string, string | undefined>>;
}

export interface LangConfig {
  /** Used if no language matches the system's. */
  DEFAULT: string;
  /** Also matches a system language by its prefix, such as "zh". */
  FUZZY_MATCH: boolean;
  ALL: readonly OfferedLanguage[];
  /** Texts that override a language's table, by the language's name. */
  [language: string]: unknown;
}

export interface ExtsConfig {
  /** Descriptions of extensions, in addition to the built-in ones. */
  internals?: readonly Record<string, unknown>[];
  buildInPublisher?: string;
  buildInAuthor?: string;
}

export interface Config {
  readonly system: SystemConfig;
  readonly media: MediaConfig;
  readonly ui: UIConfig;
  readonly pkg: Manifest;
  readonly exts: ExtsConfig;
  readonly lang: LangConfig;
}

const sections = ["system", "media", "ui", "pkg", "exts", "lang"] as const;

/** Settings by section and key, from a file or another process. */
export type ConfigOverrides = { readonly [section: string]: unknown };

/**
 * Overrides settings key by key; lists and records are replaced as a whole. Unknown sections are
 * ignored.
 */
export function updateConfig(overrides: ConfigOverrides): Config;
export function updateConfig<T extends object>(overrides: ConfigOverrides, target: T): T;
export function updateConfig(overrides: ConfigOverrides, target: object = config): object {
  for (const section of sections) {
    const values = Object.hasOwn(overrides, section) ? overrides[section] : undefined;
    const current: unknown = Reflect.get(target, section);
    if (typeof values === "object" && values !== null && typeof current === "object") {
      Object.assign(current ?? {}, values);
    }
  }
  return target;
}

/** Returns the name of a special edition, or an empty text. */
export function getSpecialVersionName(): string {
  const name: unknown = config.system.specialVersion;
  return isNotEmptyString(name) ? name : config.pkg.specialVersion;
}

const config: Config = {
  system: { ...system },
  media: { ...media },
  ui: { ...ui },
  pkg: { ...pkg },
  exts: {},
  lang: { ...lang },
};
if (pkg.configurations) updateConfig(pkg.configurations);

declare global {
  var $config: Config;
  interface Window {
    $config?: Config;
  }
}
globalThis.$config = config;

export default config;
