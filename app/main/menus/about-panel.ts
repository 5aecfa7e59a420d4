/*
 * Turns build facts into the options of Electron's about panel, with the build time in the user's
 * local format.
 */
import type { AboutPanelOptionsOptions } from "electron";
import type { Manifest } from "@/config/manifest";

type BuildFacts = Pick<Manifest, "version" | "buildTime" | "buildTypes">;

export function describeAboutPanel(
  applicationName: string | undefined,
  { version, buildTime, buildTypes }: BuildFacts,
): AboutPanelOptionsOptions {
  const build = buildTime ? `build at ${new Date(buildTime).toLocaleString()}` : "";
  // Without a build time, a debug build shows only "[debug]".
  return {
    applicationName,
    applicationVersion: version,
    version: `${build}${buildTypes.debug ? "[debug]" : ""}`,
  };
}
