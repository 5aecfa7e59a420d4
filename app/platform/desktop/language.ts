/** Loads language files and sends a changed language to the other windows. */
import type { LangConfig } from "@/config";
import { remoteEvents } from "@/constants/remote-events";
import { formatString } from "@/utils/string-helper";
import { env } from "./env";
import { fs } from "./fs";

/** Prefixes of the texts that the main process uses in menus, message boxes and the tray. */
const SHARED_TEXTS = ["app.", "common.", "menu.", "debug."];

export function matchLanguage(
  locale: string,
  { DEFAULT, FUZZY_MATCH, ALL }: Pick<LangConfig, "DEFAULT" | "FUZZY_MATCH" | "ALL">,
): string {
  const name = locale.toLowerCase();
  if (name === "") return DEFAULT;
  if (!FUZZY_MATCH) return name;
  if (name.startsWith("zh-") && name !== "zh-cn") return "zh-tw";
  if (name === "en" || name.startsWith("en-")) return "en";
  return ALL.some((language) => language.name === name) ? name : DEFAULT;
}

/** The available language that best matches the system's. */
const getPlatformLangName = (config: LangConfig): string =>
  matchLanguage(shellAPI.getLocale() || navigator.language, config);

/** Returns null when the language file is missing or invalid. */
const loadLangData = (name: string, pathFormat?: string): Promise<unknown> =>
  fs.readJson(
    pathFormat
      ? formatString(pathFormat, name)
      : localAPI.pathJoin(env.appPath, "lang", `${name}.json`),
  );

function handleLangChange(name: string, texts: Readonly<Record<string, string>>): void {
  const shared = Object.entries(texts).filter(([key]) =>
    SHARED_TEXTS.some((beginning) => key.startsWith(beginning)),
  );
  tavoAPI
    .changeLang(env.windowName, name, Object.fromEntries(shared))
    .catch((error) =>
      console.error("The other windows could not be notified of the language change.", error),
    );
}

type ChangeHandler = (name: string) => void;
let requestChange: ChangeHandler | undefined;

/** Sets the handler for language changes in another window. */
function setRequestChangeLangHandler(handler: ChangeHandler): void {
  requestChange = handler;
}

export function followLanguage(): void {
  shellAPI.ipc.on[remoteEvents.EVENT_APP_LANG_CHANGE]((_event, name) => requestChange?.(name));
}

export const language = {
  getPlatformLangName,
  loadLangData,
  handleLangChange,
  setRequestChangeLangHandler,
};
