import { makeZip } from "@dev-server/files/zip";
import { z } from "zod";
import { ABBREVIATIONS, CLOCKS, type PackageFiles } from "./sources";

const manifestSchema = z.looseObject({
  name: z.string(),
  version: z.string(),
  vext: z.looseObject({ type: z.enum(["app", "plugin", "theme"]) }),
});

export const readManifest = (files: PackageFiles) =>
  manifestSchema.parse(JSON.parse(files["package.json"]));

/** Returns the package under another name or version. */
export const changeManifest = (
  files: PackageFiles,
  changes: Readonly<{ name?: string; version?: string; webViewStartScript?: string }>,
): PackageFiles => ({
  ...files,
  "package.json": JSON.stringify({ ...readManifest(files), ...changes }, null, 2),
});

export const packArchive = (files: PackageFiles): Buffer =>
  makeZip(Object.entries(files).map(([name, content]) => ({ name, content })));

const attach = (name: string, files: PackageFiles) => ({
  name: `${name}.vext`,
  type: "application/zip",
  content: () => packArchive(files),
});

/** For people who install a package by hand. */
export const PACKAGE_ATTACHMENT = attach("abbreviations", ABBREVIATIONS);
export const APP_ATTACHMENT = attach("office-clocks", CLOCKS);
