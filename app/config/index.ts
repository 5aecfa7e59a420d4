/** The defaults of the whole application. Keys are flat: a dotted key is one key. */
import { isNotEmptyString } from "@/utils/check-empty";
import lang from "./lang.json";
import { type Manifest, pkg } from "./manifest";
import media from "./media.json";
import system from "./system.json";
import ui from "./ui.json";

export interface SystemConfig
  extends Omit<typeof system, "permissions" | "localExtensions.enabled"> {
  /** The extension permissions that this installation grants; null grants all. */
  permissions: readonly string[] | null;
  "localExtensions.enabled": boolean | string;
  specialVersion?: string;
  /** Where language files lie, "{0}" standing for the language's name. */
  langFilePathFormat?: string;
  /** The key that updates are signed with; without one the application doesn't update itself. */
  "updater.publicKey"?: string;
  /** User settings laid over the built-in ones and under those a user stored. */
  defaultConfig?: Record<string, unknown>;
}

export type MediaConfig = typeof media & { [imagePath: `image.path.${string}`]: string };

export type CodeLanguage = string | { label: string; value: string };

/** Fields that the login view starts with. */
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
  /** A text that the about view shows. */
  about?: string;
  "chat.hideMessageTipPopover"?: boolean;
}

export interface OfferedLanguage {
  readonly name: string;
  /** The language's name in that language itself. */
  readonly label: string;
  /** Its name in the other languages. */
  readonly labels?: Readonly<Record<string, string | undefined>>;
}

export interface LangConfig {
  /** Taken when the system's language matches none. */
  DEFAULT: string;
  /** Match the system's language by its beginning. */
  FUZZY_MATCH: boolean;
  ALL: readonly OfferedLanguage[];
  /** Under a language's name: texts laid over its table. */
  [language: string]: unknown;
}

export interface ExtsConfig {
  /** Extension descriptions added to the built-in ones. */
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

/** Values by section and key, as a file or another process gives them. */
export type ConfigOverrides = { readonly [section: string]: unknown };

/**
 * Lays values over a configuration, key by key; a list or record is replaced whole. Sections that
 * don't exist are ignored.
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

/** The name of a special edition, or an empty text. */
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
}
globalThis.$config = config;

export default config;
