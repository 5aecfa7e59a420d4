/** The texts of the current language. `lang` stays the same object when the language changes. */
import config, { type LangConfig, type OfferedLanguage } from "@/config";
import { Language } from "@/constants";
import { type EventSubscriptionId, events } from "@/core/events";
import { zhCN } from "@/lang/zh-cn";
import { isNotEmptyString } from "@/utils/check-empty";
import { setCopyCodeHint } from "@/utils/copy-code-hint";
import { callDesktopService } from "@/utils/desktop-services";
import { registerExtensionAPI } from "@/utils/extension-runtime";
import { isRecord } from "@/utils/is-record";
import { LangHelper } from "@/utils/lang-helper";
import { getStoreItem, setStoreItem } from "@/utils/store";
import { type DateLike, describeDate, shortenDate } from "./dates";

declare module "@/core/events" {
  interface EventMap {
    "lang.change": [lang: Lang];
  }
}

declare global {
  interface Window {
    /** Used by child windows, which don't load texts themselves. */
    $lang?: Lang;
  }
}

const LANG_NAME = "LANG_NAME";
const JUST_NOW = 1000;

const helper = new LangHelper();
let langConfig: LangConfig = config.lang;
let lastSwitch = 0;
let latestLoad = 0;

/** Returns the members that are texts. */
const textsIn = (value: unknown): Record<string, string> =>
  isRecord(value)
    ? Object.fromEntries(
        Object.entries(value).filter(
          (entry): entry is [string, string] => typeof entry[1] === "string",
        ),
      )
    : {};

function saveLangName(name: string): void {
  // Avoids a write at each start.
  if (getStoreItem(LANG_NAME) === name) return;
  try {
    setStoreItem(LANG_NAME, name);
  } catch (error) {
    console.warn("The chosen language could not be saved.", error);
  }
}

/**
 * Changes the language. If several are loaded at once, the last one is used.
 *
 * @param notify informs the main process and, through it, the other windows
 */
export async function loadLanguage(name: string, notify = true): Promise<void> {
  if (!name) throw new Error("Must provide the langName.");
  latestLoad += 1;
  const load = latestLoad;
  if (name === helper.name) return;
  const fetched =
    name === Language.zhCN
      ? null
      : await callDesktopService("language.loadLangData", name, config.system.langFilePathFormat);
  if (load !== latestLoad) return;
  lastSwitch = Date.now();
  const table = { ...zhCN, ...textsIn(fetched), ...textsIn(langConfig[name]) };
  helper.change(name, table);
  saveLangName(name);
  try {
    events.emit("lang.change", lang);
  } finally {
    if (notify) callDesktopService("language.handleLangChange", name, table);
  }
}

/** Loads the initial language. */
export async function initLang(extra: Partial<LangConfig> = {}): Promise<void> {
  langConfig = { ...config.lang, ...extra };
  const saved = getStoreItem(LANG_NAME);
  const candidates = [
    // Ignores invalid names and languages that aren't available any more.
    langConfig.ALL.find(({ name }) => name === saved)?.name,
    config.ui.defaultLang,
    callDesktopService("language.getPlatformLangName", config.lang),
  ];
  // The main process requested the change, so it isn't notified.
  callDesktopService("language.setRequestChangeLangHandler", (name: string) => {
    loadLanguage(name, false).catch(console.error);
  });
  await loadLanguage(candidates.find(isNotEmptyString) ?? Language.zhCN);
}

export function onLangChange(listener: (lang: Lang) => unknown): EventSubscriptionId {
  return events.on("lang.change", listener);
}

export const getAllLangList = (): readonly OfferedLanguage[] => langConfig.ALL;

export const isSupportMultiLanguages = (): boolean => getAllLangList().length > 1;

/** Returns a language's name in the language itself. */
export const getLangDisplayName = (name: string | undefined = helper.name): string | undefined =>
  getAllLangList().find((language) => language.name === name)?.label;

export const isJustLangSwitched = (): boolean => Date.now() - lastSwitch <= JUST_NOW;

/**
 * Returns the most suitable description, such as "Just now", "5 minutes ago", "09:05" or
 * "Yesterday".
 */
export const describeDateFromNow = (date: DateLike, reference: DateLike = new Date()): string =>
  describeDate(helper, date, reference);

/** Returns a date and time in its shortest unambiguous form. */
export const getShortTextOfDate = (date: DateLike, reference: DateLike = new Date()): string =>
  shortenDate(helper, date, reference);

/** A text, or texts by language with a `default`. */
export type LocalizedText = string | Readonly<Record<string, string | null | undefined>>;

/** Returns the text for the current language. */
export function getStringFromObject(value: LocalizedText | null | undefined): string | undefined;
export function getStringFromObject<Fallback>(
  value: LocalizedText | null | undefined,
  fallback: Fallback,
): string | Fallback;
export function getStringFromObject(
  value: LocalizedText | null | undefined,
  fallback?: unknown,
): unknown {
  if (!isRecord(value)) return value ?? fallback;
  const names = [helper.name, "default", value.defaultLang, Object.keys(value)[0]];
  const found = names.find((name) => Object.hasOwn(value, String(name)));
  return (found === undefined ? undefined : value[String(found)]) ?? fallback;
}

/** Returns the path of an image for the current language. */
export const getMediaPath = (name: string): string =>
  config.media[`image.path.${helper.name}.${name}`] ??
  config.media[`image.path.${name}`] ??
  `${config.media["image.path"]}${name}.png`;

const members = {
  isJustLangSwitched,
  getAllLangList,
  getLangDisplayName,
  describeDateFromNow,
  isSupportMultiLanguages,
  getMediaPath,
  getStringFromObject,
  getShortTextOfDate,
};

type Members = typeof members;

export interface Lang extends LangHelper, Members {
  onLangChange(listener: (lang: Lang) => unknown): EventSubscriptionId;
}

export const lang: Lang = Object.assign(helper, members, { onLangChange });
Object.assign(globalThis, { $lang: lang });
setCopyCodeHint(() => lang.string("common.copyCode"));

registerExtensionAPI({
  name: "lang",
  type: "lib",
  moduleName: "lang",
  data: lang,
  libExportAll: true,
  level: 7,
});
registerExtensionAPI({
  name: "env.lang",
  dataType: "langName: string",
  get data() {
    return lang.name;
  },
  type: "data",
  level: 5,
});

export default lang;
