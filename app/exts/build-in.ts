/** The extensions that come with the client: its own apps, and packages of the installation. */
import config from "@/config";
import { lang } from "@/core/lang";
import { callDesktopService } from "@/utils/desktop-services";
import { isRecord } from "@/utils/is-record";
import { simplifyVersion } from "@/utils/version";
import type { Extension } from "./base-extension";
import { tryCreateExtension } from "./extension";
import type { ExtensionPackage } from "./package";

interface OwnApp {
  readonly name: "home" | "extensions" | "themes" | "group" | "files" | "api";
  readonly appIcon: string;
  readonly appAccentColor: string;
  readonly buildIn?: object;
  readonly hidden?: boolean;
}

const getOwnApps = (): readonly OwnApp[] => [
  {
    name: "home",
    appIcon: "mdi-apps",
    appAccentColor: "#3f51b5",
    buildIn: { fixed: true, asDefault: true },
  },
  {
    name: "extensions",
    appIcon: "mdi-puzzle",
    appAccentColor: "#00c853",
    hidden: Boolean(Reflect.get(config.ui, "exts.app.home.hideExtensionsApp")),
  },
  { name: "themes", appIcon: "mdi-airballoon", appAccentColor: "#f50057" },
  { name: "group", appIcon: "mdi-account-group", appAccentColor: "#35a8f8", hidden: true },
  { name: "files", appIcon: "mdi-folder", appAccentColor: "#ff9100" },
  { name: "api", appIcon: "mdi-api", appAccentColor: "#9958dc" },
];

const describeOwnApp = (app: OwnApp): ExtensionPackage => ({
  type: "app",
  appType: "insideView",
  displayName: lang.string(`exts.${app.name}.label`),
  description: lang.string(`exts.${app.name}.desc`),
  buildIn: {},
  ...app,
});

/** @param entry a manifest, or the name of a folder that contains one */
async function readShippedPackage(entry: unknown): Promise<readonly ExtensionPackage[]> {
  const folder = String(callDesktopService("buildIn.buildInPath"));
  const manifest =
    typeof entry === "string"
      ? await callDesktopService("fs.readJson", localAPI.pathJoin(folder, entry, "package.json"))
      : entry;
  if (!isRecord(manifest) || typeof manifest.name !== "string") return [];
  if (typeof entry === "string" && manifest.name !== entry) return [];
  console.color("Extension local", "greenBg", manifest.name, "greenPale");
  return [{ ...manifest, buildIn: { localPath: localAPI.pathJoin(folder, manifest.name) } }];
}

/** Returns the manifests of the packages that the installation contains. */
export async function readShippedPackages(): Promise<readonly ExtensionPackage[]> {
  const shipped = await callDesktopService("buildIn.getBuildInExtensions");
  if (!Array.isArray(shipped)) return [];
  return (await Promise.all(shipped.map(readShippedPackage))).flat();
}

/** Returns the manifests of all extensions that needn't be installed. */
function getBuildInPackages(shipped: readonly ExtensionPackage[]): readonly ExtensionPackage[] {
  const { internals } = config.exts;
  return [
    ...getOwnApps().map(describeOwnApp),
    ...(Array.isArray(internals) ? internals.filter(isRecord) : []),
    ...shipped,
  ];
}

/** Creates the records of all extensions that needn't be installed, without unreadable ones. */
export function createBuildInExtensions(
  shipped: readonly ExtensionPackage[],
): readonly Extension[] {
  const { pkg, exts } = config;
  const company = pkg.companyShortName || lang.string("app.companyShortName", pkg.company);
  return getBuildInPackages(shipped).flatMap((manifest, index) => {
    const whole = {
      ...manifest,
      publisher: manifest.publisher || exts.buildInPublisher || company,
      author: manifest.author || exts.buildInAuthor || company,
      license: pkg.license,
      homepage: pkg.homepage,
      bugs: pkg.bugs,
      repository: pkg.repository,
      version: simplifyVersion(pkg.version),
    };
    // Keeps the order of the list.
    const data = { installTime: index, pinnedOnMenuOrder: index };
    return tryCreateExtension(whole, data, true) ?? [];
  });
}

/** Updates the names and descriptions of built-in extensions after a change of the language. */
export function translateBuildInExtensions(extensions: readonly Extension[]): void {
  for (const { name, pkg } of extensions) {
    pkg.displayName = lang.string(`exts.${name}.label`, pkg.displayName);
    pkg.description = lang.string(`exts.${name}.desc`, pkg.description);
  }
}
