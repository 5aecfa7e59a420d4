/** Unpacks untrusted ZIP archives. No entry can be written outside the target folder. */
import { createWriteStream } from "node:fs";
import { mkdir, readlink, realpath, rm, symlink } from "node:fs/promises";
import { dirname, isAbsolute, join, relative, resolve, sep } from "node:path";
import { text } from "node:stream/consumers";
import { pipeline } from "node:stream/promises";
import { type Entry, openPromise } from "yauzl";

const FILE_TYPE = 0o170000;
const LINK = 0o120000;
const FOLDER = 0o040000;

/** In bytes. An archive of a few megabytes could fill the disk. */
const MAX_SIZE = 2 ** 31;
/** Length of the longest path. The target of a link is read into memory. */
const MAX_TARGET = 4096;

/** Unix file type and permissions of an entry. */
const getMode = (entry: Entry): number => (entry.externalFileAttributes >>> 16) & 0xffff;

function isInside(path: string, folder: string): boolean {
  const way = relative(folder, path);
  return way !== ".." && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

class UnsafeNameError extends Error {
  constructor(name: string) {
    super(`The archive holds a name that leads out of its folder: ${name}`);
  }
}

interface Link {
  name: string;
  target: string;
}

/** Resolves a link, also one whose target doesn't exist. */
async function findEnd(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch {
    return resolve(await realpath(dirname(path)), await readlink(path));
  }
}

/**
 * Creates links after all files, so that no file is written through a link, then verifies that each
 * one stays inside the folder.
 */
async function makeLinks(links: readonly Link[], folder: string): Promise<void> {
  const made: Link[] = [];
  try {
    for (const link of links) {
      const path = join(folder, link.name);
      await mkdir(dirname(path), { recursive: true });
      if (isAbsolute(link.target) || !isInside(await realpath(dirname(path)), folder)) {
        throw new UnsafeNameError(link.name);
      }
      await rm(path, { force: true });
      await symlink(link.target, path);
      made.push(link);
    }
    for (const { name } of made) {
      if (!isInside(await findEnd(join(folder, name)), folder)) throw new UnsafeNameError(name);
    }
  } catch (error) {
    // In reverse order, because a path can lead through an earlier link.
    for (const { name } of made.reverse()) await rm(join(folder, name), { force: true });
    throw error;
  }
}

export async function extractZip(archive: string, { dir }: { dir: string }): Promise<void> {
  if (!isAbsolute(dir)) throw new Error("The target folder has to be an absolute path.");
  await mkdir(dir, { recursive: true });
  const folder = await realpath(dir);
  const links: Link[] = [];
  let size = 0;

  // yauzl already refuses absolute paths and "..".
  const zip = await openPromise(archive);
  for await (const entry of zip.eachEntry()) {
    const name = entry.fileName;
    const path = join(folder, name);
    if (!isInside(path, folder)) throw new UnsafeNameError(name);
    const mode = getMode(entry);
    const isLink = (mode & FILE_TYPE) === LINK;
    size += entry.uncompressedSize;
    if (size > MAX_SIZE || (isLink && entry.uncompressedSize > MAX_TARGET)) {
      throw new Error(`The archive is too large when it is unpacked: ${name}`);
    }
    if (name.endsWith("/") || (mode & FILE_TYPE) === FOLDER) {
      await mkdir(path, { recursive: true });
      continue;
    }
    const content = await zip.openReadStreamPromise(entry);
    if (isLink) {
      links.push({ name, target: await text(content) });
      continue;
    }
    await mkdir(dirname(path), { recursive: true });
    await pipeline(content, createWriteStream(path, { mode: mode & 0o777 || 0o666 }));
  }
  await makeLinks(links, folder);
}
