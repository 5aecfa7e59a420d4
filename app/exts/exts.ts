/** The registry of all extensions of this window: built-in, installed and from the server. */
import { asStop, type EventSubscriptionId, events, type Stop } from "@/core/events";
import { onLangChange } from "@/core/lang";
import { registerExtensionAPI } from "@/utils/extension-runtime";
import { compareNumbers } from "@/utils/list-helper";
import { QuietTimer } from "@/utils/quiet-timer";
import { toSearchWords } from "@/utils/search-text";
import type { Extension } from "./base-extension";
import { createBuildInExtensions, translateBuildInExtensions } from "./build-in";
import { AppExtension, ThemeExtension } from "./extension";
import {
  areLocalExtensionsEnabled,
  type ExtensionChangeKind,
  getInstalledExtension,
  getInstalledExtensions,
  setInstalledExtensionChangeListener,
} from "./extensions-db";
import type { ExtensionPackage } from "./package";

/** The changed extensions of an event, by kind of change. */
export type ExtensionChanges = { [Kind in ExtensionChangeKind]?: Set<Extension> };

declare module "@/core/events" {
  interface EventMap {
    "extension.change": [extensions: readonly Extension[], changes: ExtensionChanges];
  }
}

/** Changes are announced together once they have paused for this time, in milliseconds. */
const ANNOUNCE_PAUSE = 10;

let all: readonly Extension[] = [];
let apps: readonly AppExtension[] = [];
let themes: readonly ThemeExtension[] = [];
let plugins: readonly Extension[] = [];
let buildIns: readonly Extension[] = [];

function setList(extensions: readonly Extension[]): void {
  all = extensions;
  apps = all.filter((extension) => extension instanceof AppExtension);
  themes = all.filter((extension) => extension instanceof ThemeExtension);
  plugins = all.filter((extension) => extension.isPlugin);
}

/** Values to sort by, in order of importance. Smaller ones come first. */
const orderOf = (extension: Extension): readonly number[] => [
  Number(!extension.isDev),
  Number(extension.disabled),
  Number(!extension.isRemote),
  // Extensions of the server have no time. They stay in the order of its list.
  -(extension.installTime ?? 0),
];

const compare = (a: Extension, b: Extension): number => compareNumbers(orderOf(a), orderOf(b));

/**
 * Fills the registry. Returns a function that stops following changes of the language.
 *
 * @param shipped manifests of the packages that the installation contains
 */
export function initExtensions(shipped: readonly ExtensionPackage[] = []): Stop {
  buildIns = createBuildInExtensions(shipped);
  const installed = areLocalExtensionsEnabled() ? getInstalledExtensions() : [];
  // Permissions are checked by name, so a name must not stand for two extensions.
  const byName = new Map([...buildIns, ...installed].map((each) => [each.name, each]));
  setList([...byName.values()].sort(compare));
  setInstalledExtensionChangeListener(triggerExtensionChange);
  const totals = `Total: ${all.length}, Apps: ${apps.length}, Plugins: ${plugins.length}, Themes: ${themes.length}`;
  console.color("Extensions Init", "greenBg", totals, "greenPale");
  return asStop(
    onLangChange(() => {
      translateBuildInExtensions(buildIns);
      triggerExtensionChange(all.filter((extension) => buildIns.includes(extension)));
    }),
  );
}

/** Returns the extension that a removed one of the same name has replaced. */
function findReplaced({ name }: Extension): Extension | undefined {
  const installed = areLocalExtensionsEnabled() ? getInstalledExtension(name) : undefined;
  return installed ?? buildIns.findLast((extension) => extension.name === name);
}

function removeFromList(extensions: readonly Extension[]): void {
  // An installed extension can have been replaced by one from the server, which stays.
  const removed = all.filter((listed) =>
    extensions.some(({ name, isRemote }) => listed.name === name && listed.isRemote === isRemote),
  );
  setList(all.filter((listed) => !removed.includes(listed)));
  const returning = removed.flatMap((extension) => findReplaced(extension) ?? []);
  if (returning.length > 0) triggerExtensionChange(returning, "add");
}

function putIntoList(extensions: readonly Extension[]): void {
  const changed = new Map(extensions.map((extension) => [extension.name, extension]));
  const kept = all.map((listed) => changed.get(listed.name) ?? listed);
  const added = [...changed.values()].filter((extension) => !kept.includes(extension));
  setList(added.length > 0 ? [...kept, ...added].sort(compare) : kept);
}

let changedExtensions = new Set<Extension>();
let changes: ExtensionChanges = {};

const announcement = new QuietTimer(
  () => {
    const batch = [[...changedExtensions], changes] as const;
    changedExtensions = new Set();
    changes = {};
    events.emit("extension.change", ...batch);
  },
  { pause: ANNOUNCE_PAUSE },
);

/** Applies changes to the registry and announces them as "extension.change". */
export function triggerExtensionChange(
  changed: Extension | readonly Extension[],
  kind: ExtensionChangeKind = "update",
): void {
  const extensions = [changed].flat();
  const ofKind = changes[kind] ?? new Set();
  changes[kind] = ofKind;
  for (const extension of extensions) {
    changedExtensions.add(extension);
    ofKind.add(extension);
  }
  if (kind === "remove") removeFromList(extensions);
  else putIntoList(extensions);
  announcement.restart();
}

export function getTypeList(type: "app"): readonly AppExtension[];
export function getTypeList(type: "theme"): readonly ThemeExtension[];
export function getTypeList(type?: string): readonly Extension[];
export function getTypeList(type?: string): readonly Extension[] {
  if (type === "app") return apps;
  if (type === "theme") return themes;
  return type === "plugin" ? plugins : all;
}

const findByName = <Kind extends Extension>(
  extensions: readonly Kind[],
  name: string,
): Kind | undefined => extensions.find((extension) => extension.name === name);

export const getExt = (name: string, type?: string): Extension | undefined =>
  findByName(getTypeList(type), name);
export const getAppExt = (name: string): AppExtension | undefined => findByName(apps, name);
export const getThemeExt = (name: string): ThemeExtension | undefined => findByName(themes, name);
export const getPluginExt = (name: string): Extension | undefined => findByName(plugins, name);

export const getExts = (): readonly Extension[] => all;
export const getAppExts = (): readonly AppExtension[] => apps;
export const getThemeExts = (): readonly ThemeExtension[] => themes;
export const getPluginExts = (): readonly Extension[] => plugins;

/** The app that is shown while no other is open. */
export const getDefaultApp = (): AppExtension | undefined =>
  apps.find((app) => app.isDefault) ?? apps[0];

function search<Kind extends Extension>(extensions: readonly Kind[], text: string): Kind[] {
  const words = toSearchWords(text);
  return extensions
    .map((extension) => ({ extension, score: extension.getMatchScore(words) }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score)
    .map(({ extension }) => extension);
}

/** Returns the extensions that match a text, best ones first. */
export const searchExts = (text: string, type = "app"): readonly Extension[] =>
  search(getTypeList(type), text);

export const searchApps = (text: string): readonly AppExtension[] => search(apps, text);

export const onExtensionChange = (
  listener: (extensions: readonly Extension[], changes: ExtensionChanges) => unknown,
): EventSubscriptionId => events.on("extension.change", listener);

export function forEachExtension(
  callback: (extension: Extension) => void,
  includeDisabled = false,
): void {
  for (const extension of all) if (includeDisabled || !extension.disabled) callback(extension);
}

registerExtensionAPI({
  name: "ext.updateExtension",
  level: 5,
  func() {
    const extension = getExt(this.name);
    if (extension) triggerExtensionChange(extension);
  },
});

export const exts = {
  get exts() {
    return all;
  },
  get apps() {
    return apps;
  },
  get themes() {
    return themes;
  },
  get plugins() {
    return plugins;
  },
  get defaultApp() {
    return getDefaultApp();
  },
  getTypeList,
  getExt,
  getApp: getAppExt,
  getPlugin: getPluginExt,
  getTheme: getThemeExt,
  search: searchExts,
  searchApps,
  onExtensionChange,
  forEach: forEachExtension,
};

export default exts;
