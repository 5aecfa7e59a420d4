import { cpSync, existsSync, mkdirSync, rmSync, symlinkSync } from "node:fs";
import { copyFile } from "node:fs/promises";
import { join } from "node:path";
import { buildFolder } from "./build.mjs";

/**
 * Creates an installation of the built application. It contains links to the build, and a copy of
 * `build-in`, because the program changes files there.
 * @param {string} folder
 * @returns {Promise<{ program: string, buildIn: string }>}
 */
export async function layOutInstallation(folder) {
  mkdirSync(folder, { recursive: true });
  for (const name of ["app", "lang", "bin"]) {
    const path = join(folder, name);
    rmSync(path, { recursive: true, force: true });
    symlinkSync(join(buildFolder, name), path);
  }
  const buildIn = join(folder, "build-in");
  if (!existsSync(buildIn))
    cpSync(join(buildFolder, "build-in"), buildIn, { recursive: true, dereference: true });
  const program = join(folder, "tavrix");
  await copyFile(join(buildFolder, "tavrix"), program);
  return { program, buildIn };
}
