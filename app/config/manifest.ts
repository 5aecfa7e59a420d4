import manifest from "@/package.json";

export interface BuildFacts {
  /** Hash of the source commit. */
  readonly commit: string;
  readonly buildTime: string;
}

/** Defined by the build. Undefined when the sources run without one. */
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
  /** Settings of a rebranded build, by section. */
  readonly configurations?: Readonly<Record<string, unknown>>;
}

const buildFacts = typeof BUILD_FACTS === "undefined" ? { commit: "", buildTime: "" } : BUILD_FACTS;
const { type: _moduleType, ...members } = manifest;

/** The application's manifest, for pages and the main process. */
export const pkg: Manifest = { ...members, ...buildFacts };
