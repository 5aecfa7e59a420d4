/** Applies themes to the main window. Other windows only follow their scheme, such as "dark". */
import { showToast } from "@/components/messager";
import { asStop, type Stop } from "@/core/events";
import { lang } from "@/core/lang";
import { getThemeExt, getThemeExts, onExtensionChange } from "@/exts/exts";
import type { Theme } from "@/exts/theme";
import type { ThemeExtension } from "@/exts/theme-extension";
import { isRecord } from "@/utils/is-record";
import { QuietTimer } from "@/utils/quiet-timer";
import { toSearchWords } from "@/utils/search-text";
import { getStoreItem, removeStoreItem, setStoreItem } from "@/utils/store";
import { showStylesheet, type ThemeStylesheet } from "./stylesheets";

interface ThemeChoice {
  readonly extension: string;
  readonly name: string;
}

const STORE_KEY = "EXTENSIONS::theme.current";
/** The client's own look. */
const DEFAULT: ThemeChoice = { extension: "brevalon-themes", name: "red" };
const SCHEMES = ["dark", "light", "auto"];
/** Duration of the change to another theme, in milliseconds. */
const CHANGE_TIME = 800;

function readChoice(): ThemeChoice {
  const stored = getStoreItem(STORE_KEY);
  if (!isRecord(stored)) return DEFAULT;
  return { extension: String(stored.extension), name: String(stored.name) };
}

function findTheme({ extension, name }: ThemeChoice): Theme | undefined {
  const found = getThemeExt(extension);
  const isUsable = found && !found.disabled && found.isComplete;
  return isUsable ? found.getTheme(name) : undefined;
}

let choice: ThemeChoice | undefined;
let current: Theme | undefined;

/** Returns the chosen theme, or the default one while that is missing. */
export function getCurrentTheme(): Theme | undefined {
  choice ??= readChoice();
  current ??= findTheme(choice) ?? findTheme(DEFAULT);
  return current;
}

/** @param id of a theme, or "red" for the client's own look */
export const isCurrentTheme = (id: string): boolean =>
  id === (getCurrentTheme()?.id ?? DEFAULT.name);

const changeEnd = new QuietTimer(() => document.body.classList.remove("theme-changing"), {
  pause: CHANGE_TIME,
});

function markChange(): void {
  const { classList } = document.body;
  // The page has just started.
  if (classList.contains("no-animation")) return;
  classList.add("theme-changing");
  changeEnd.restart();
}

/** The marks that stylesheets and other windows follow. */
function markTheme(theme: Theme | undefined): void {
  const { classList, dataset } = document.body;
  // The client's own look follows the desktop.
  const scheme = theme?.scheme ?? "auto";
  dataset.theme = theme?.id ?? "default";
  dataset.themeScheme = scheme;
  for (const each of SCHEMES) classList.toggle(`theme-${each}`, each === scheme);
}

function reportFailure(theme: Theme): void {
  const { extension, styleFile } = theme;
  // The window has its own colours now, and another theme can have been chosen meanwhile.
  if (theme === current) markTheme(undefined);
  extension.addError("theme", `The stylesheet can't be loaded: ${styleFile}`, true);
  showToast(lang.error("THEME_NOT_LOADED"), { type: "danger" });
}

function findStylesheet(theme: Theme): ThemeStylesheet | undefined {
  const { styleFile, isOverride } = theme;
  if (!styleFile) return undefined;
  // An update can have changed the file.
  const address = `${styleFile}${styleFile.includes("?") ? "&" : "?"}t=${Date.now()}`;
  return { address, isOverride, onFailure: () => reportFailure(theme) };
}

/** Returns an error code for a theme without a stylesheet. The window then has its own look. */
export function applyTheme(theme = getCurrentTheme()): "THEME_WITHOUT_CSS_FILE" | undefined {
  const stylesheet = theme && findStylesheet(theme);
  markChange();
  markTheme(stylesheet && theme);
  showStylesheet(stylesheet);
  console.color("Extension Apply Theme", "greenBg", theme?.id ?? "default", "greenPale");
  return theme && !stylesheet ? "THEME_WITHOUT_CSS_FILE" : undefined;
}

/** Chooses a theme, also for later starts. Without one, the window gets its default theme. */
export function setCurrentTheme(theme?: Theme | null): ReturnType<typeof applyTheme> {
  choice = theme ? { extension: theme.extName, name: theme.name } : DEFAULT;
  current = theme ?? undefined;
  const result = applyTheme();
  if (theme) setStoreItem(STORE_KEY, choice);
  else removeStoreItem(STORE_KEY);
  return result;
}

export interface ThemeGroup
  extends Pick<
    ThemeExtension,
    "name" | "displayName" | "icon" | "accentColor" | "author" | "authorName" | "disabled"
  > {
  readonly score: number;
  /** The matching themes, best ones first. */
  readonly themes: readonly Theme[];
}

const byScore = (a: { readonly score: number }, b: { readonly score: number }): number =>
  b.score - a.score;

function searchExtension(extension: ThemeExtension, words: readonly string[]): ThemeGroup {
  const matches = extension.themes
    .map((theme) => ({ theme, score: theme.getMatchScore(words) }))
    .filter(({ score }) => score > 0)
    .sort(byScore);
  const { name, displayName, icon, accentColor, author, authorName, disabled } = extension;
  return {
    ...{ name, displayName, icon, accentColor, author, authorName, disabled },
    themes: matches.map(({ theme }) => theme),
    score: matches.reduce((sum, { score }) => sum + score, 0),
  };
}

/** Returns the packages with matching themes, best ones first. */
export function searchThemes(text: string): readonly ThemeGroup[] {
  const words = toSearchWords(text);
  return getThemeExts()
    .filter(({ disabled }) => !disabled)
    .map((extension) => searchExtension(extension, words))
    .filter(({ score }) => score > 0)
    .sort(byScore);
}

/** Applies the chosen theme, also when its package arrives, changes or goes. */
export function initThemes(): Stop {
  if (getCurrentTheme()) applyTheme();
  return asStop(
    onExtensionChange(() => {
      const shown = current;
      current = undefined;
      if (getCurrentTheme() !== shown) applyTheme();
    }),
  );
}

const themes = {
  get all() {
    return getThemeExts();
  },
  search: searchThemes,
  isCurrentTheme,
  getCurrentTheme,
  setCurrentTheme,
  applyTheme,
};

declare global {
  var $themes: typeof themes | undefined;
}
globalThis.$themes = themes;

export default themes;
