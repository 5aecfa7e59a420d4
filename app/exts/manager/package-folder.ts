/** The folders of packages on the disk. */
import type { Extension } from "@/exts/base-extension";
import platform from "@/platform";
import { toFileName } from "@/platform/desktop/file-name";

const { pathDirname, pathJoin, pathResolve } = localAPI;
const { fs, env } = platform.modules;

const installFolder = pathJoin(env.dataPath, "vexts");

const isInstalledCopy = (folder: string): boolean =>
  pathResolve(folder).startsWith(pathJoin(installFolder, "x").slice(0, -1));

/** The folder of an installed copy. The name can't lead to any other place. */
export const getInstallPath = ({ name }: Extension): string =>
  pathJoin(installFolder, toFileName(name));

/** The folder that contains the package's files. */
export const createExtensionSavePath = (extension: Extension): string =>
  extension.localPath || getInstallPath(extension);

/** Calls `use` with the path of a folder that is deleted afterwards. */
export async function withTemporaryFolder<Result>(
  use: (folder: string) => Promise<Result>,
): Promise<Result> {
  const folder = pathJoin(env.tmpPath, crypto.randomUUID());
  try {
    await fs.mkdirs(folder);
    return await use(folder);
  } finally {
    await fs.remove(folder).catch(console.warn);
  }
}

/**
 * Moves a folder to its place and calls `use`. An earlier folder is only deleted after that, and
 * returns if anything fails.
 */
export async function replaceFolder(
  source: string,
  target: string,
  use: () => Promise<unknown>,
): Promise<void> {
  await withTemporaryFolder(async (folder) => {
    const earlier = pathJoin(folder, "earlier");
    const hasEarlier = await fs.pathExists(target);
    await fs.ensureDir(pathDirname(target));
    if (hasEarlier) await fs.rename(target, earlier);
    try {
      await fs.rename(source, target);
      await use();
    } catch (error) {
      await fs.remove(target);
      if (hasEarlier) await fs.rename(earlier, target);
      throw error;
    }
  });
}

/** Deletes an installed copy. Folders in other places belong to the developer, or to nobody. */
export async function deleteInstalledFolder(extension: Extension): Promise<void> {
  const folder = createExtensionSavePath(extension);
  if (extension.isDev || !isInstalledCopy(folder) || !(await fs.pathExists(folder))) return;
  // Moved away first, so that the deletion can't affect a package that is installed meanwhile.
  await withTemporaryFolder((temporary) => fs.rename(folder, pathJoin(temporary, "deleted")));
}
