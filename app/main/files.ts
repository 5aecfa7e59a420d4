import * as fs from "node:fs";
import { dirname, join, resolve } from "node:path";
import { createFileHelpers, type TextOptions } from "@/utils/fs-helper";

function readEncoding({ encoding = "utf8" }: Partial<TextOptions>): BufferEncoding {
  if (Buffer.isEncoding(encoding)) return encoding;
  throw new Error(`Unknown encoding "${encoding}".`);
}

const withEncoding = (options: Partial<TextOptions> = {}) => ({
  ...options,
  encoding: readEncoding(options),
});

/** The shared file helpers, based on Node.js. */
export const files = createFileHelpers({
  pathDirname: dirname,
  pathJoin: join,
  pathResolve: resolve,
  fsAccessSync: (path) => fs.accessSync(path),
  fsAccessPromise: (path) => fs.promises.access(path),
  fsMkdirSync: (path, options) => void fs.mkdirSync(path, options),
  fsMkdirPromise: async (path, options) => void (await fs.promises.mkdir(path, options)),
  fsReadFileSync: (path, options) => fs.readFileSync(path, withEncoding(options)),
  fsReadFilePromise: (path, options) => fs.promises.readFile(path, withEncoding(options)),
  fsWriteFileSync: (path, data, options) => fs.writeFileSync(path, data, withEncoding(options)),
  fsWriteFilePromise: (path, data, options) =>
    fs.promises.writeFile(path, data, withEncoding(options)),
  fsRmSync: (path, options) => fs.rmSync(path, options),
  fsRmPromise: (path, options) => fs.promises.rm(path, options),
  fsReaddirSync: (path) => fs.readdirSync(path),
  fsReaddirPromise: (path) => fs.promises.readdir(path),
  fsCopyFileSync: (source, target) => fs.copyFileSync(source, target),
  fsCopyFilePromise: (source, target) => fs.promises.copyFile(source, target),
  fsRenameSync: (oldPath, newPath) => fs.renameSync(oldPath, newPath),
  fsRenamePromise: (oldPath, newPath) => fs.promises.rename(oldPath, newPath),
  fsIsDirectory: (path) => fs.statSync(path, { throwIfNoEntry: false })?.isDirectory() ?? false,
  fsIsDirectoryPromise: (path) =>
    fs.promises.stat(path).then(
      (facts) => facts.isDirectory(),
      () => false,
    ),
});
