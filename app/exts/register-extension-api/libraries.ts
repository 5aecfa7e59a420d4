/** Packages that extensions can `require`. */
import * as versions from "compare-versions";
import { md5 } from "@/utils/md5";
import { createLateEntry, draws, type LateAPI } from "./late-values";

/** Returns what `module.exports` of a CommonJS package is. */
const exportsOf = async (loading: Promise<object>): Promise<unknown> =>
  Reflect.get(await loading, "default");

/**
 * Returns a function of a package, which also has all exports of the package. So `require` can be
 * used as for the package itself, and as for its older versions, which were only that function.
 */
function callable<Exports extends object>(exports: Exports, name: keyof Exports): unknown {
  const main: unknown = exports[name];
  if (typeof main !== "function") throw new TypeError(`There is no function "${String(name)}".`);
  return Object.assign(
    (...args: readonly unknown[]) => Reflect.apply(main, undefined, args),
    exports,
  );
}

/** The names are those that `require` takes. */
const libraries: readonly LateAPI[] = [
  // With a copy of React that isn't the page's own, hooks fail.
  {
    name: "react",
    type: "lib",
    level: 6,
    lastName: "React",
    load: () => exportsOf(import("react")),
  },
  {
    name: "react/jsx-runtime",
    type: "lib",
    level: 6,
    lastName: "ReactJSXRuntime",
    load: () => exportsOf(import("react/jsx-runtime")),
  },
  {
    name: "react-dom",
    type: "lib",
    level: 6,
    lastName: "ReactDOM",
    ...draws,
    load: () => exportsOf(import("react-dom")),
  },
  {
    name: "react-dom/client",
    type: "lib",
    level: 6,
    lastName: "ReactDOMClient",
    ...draws,
    load: () => exportsOf(import("react-dom/client")),
  },
  {
    name: "prop-types",
    type: "lib",
    level: 6,
    lastName: "PropTypes",
    libExportAll: true,
    load: () => exportsOf(import("prop-types")),
  },
  {
    name: "split-pane",
    type: "component",
    level: 6,
    lastName: "SplitPane",
    ...draws,
    load: () => exportsOf(import("@/components/split-pane")),
  },
  {
    name: "emoji-picker",
    type: "component",
    level: 6,
    lastName: "EmojiPicker",
    ...draws,
    load: () => exportsOf(import("@/components/emoji-picker")),
  },
  {
    name: "marked",
    type: "func",
    level: 7,
    lastName: "marked",
    load: async () => callable(await import("marked"), "marked"),
  },
  {
    name: "extract-zip",
    type: "func",
    level: 7,
    lastName: "extractZip",
    load: () => localAPI.extractZip,
  },
  {
    name: "md5",
    type: "func",
    level: 7,
    lastName: "md5",
    load: () => md5,
  },
  {
    name: "htmlparser2",
    type: "lib",
    level: 7,
    lastName: "htmlparser2",
    load: () => import("htmlparser2"),
  },
  {
    name: "uuid",
    type: "lib",
    level: 6,
    lastName: "uuid",
    libExportAll: true,
    load: () => import("uuid"),
  },
  {
    name: "react-hotkeys-hook",
    type: "func",
    level: 7,
    lastName: "useHotkeys",
    ...draws,
    load: async () => callable(await import("react-hotkeys-hook"), "useHotkeys"),
  },
  {
    name: "compare-versions",
    type: "func",
    level: 7,
    lastName: "compareVersions",
    load: () => callable(versions, "compareVersions"),
  },
  {
    name: "jquery",
    type: "lib",
    level: 6,
    lastName: "$",
    dependencies: "window.document",
    load: () => exportsOf(import("jquery")),
  },
];

export const createLibraryEntries = () =>
  libraries.map((library) =>
    createLateEntry({
      ...library,
      name: `nodeModules.${library.name}`,
      moduleName: library.name,
    }),
  );
