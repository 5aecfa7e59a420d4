import manifest from "@/package.json";

export interface BuildFacts {
  /** The source commit, 40 hexadecimal digits. */
  readonly commit: string;
  readonly buildTime: string;
}

/** Written into the bundles by the build; sources that run unbuilt don't have it. */
declare const BUILD_FACTS: BuildFacts | undefined;

export interface Manifest extends BuildFacts {
  readonly name: string;
  readonly productName: string;
  readonly displayName: string;
  readonly version: string;
  readonly displayVersion: string;
  readonly description: string;
  readonly main: string;
  readonly author: string;
  readonly homepage: string;
  readonly bugs: string;
  readonly downloadURL: string;
  readonly contactURL: string;
  readonly errorsURL: string;
  readonly company: string;
  readonly license: string;
  readonly dependencies: Readonly<Record<string, string>>;
  readonly buildVersion: string;
  readonly buildTypes: { readonly beta: boolean; readonly debug: boolean };
  readonly specialVersion: string;
  readonly companyShortName?: string;
  readonly distributeTime?: string;
  readonly repository?: string;
  /** Overrides of a rebranded build, by section. */
  readonly configurations?: Readonly<Record<string, unknown>>;
}

const buildFacts = typeof BUILD_FACTS === "undefined" ? { commit: "", buildTime: "" } : BUILD_FACTS;
const { type: _moduleType, ...members } = manifest;

/** The application's manifest as pages and main process know it. */
export const pkg: Manifest = { ...members, ...buildFacts };
