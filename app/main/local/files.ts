/** File operations for pages, each as a promise and as a synchronous call. */
import * as fs from "node:fs";
import type { ReadOptions, WriteOptions } from "@/constants/channel-data";
import { plainBytes } from "./bytes";

function readEncoding(encoding: string): BufferEncoding {
  if (Buffer.isEncoding(encoding)) return encoding;
  throw new TypeError(`Unknown encoding: ${encoding}`);
}

function readingOptions(options: ReadOptions = null) {
  const { encoding, flag } = typeof options === "string" ? { encoding: options } : (options ?? {});
  return { encoding: encoding ? readEncoding(encoding) : null, flag };
}

function writingOptions(options: WriteOptions = null) {
  const { encoding, ...others } =
    typeof options === "string" ? { encoding: options } : (options ?? {});
  return { ...others, encoding: encoding ? readEncoding(encoding) : undefined };
}

const openContent = (content: string | Buffer) =>
  typeof content === "string" ? content : plainBytes(content);

/** Adapts an operation that doesn't depend on the calling page. */
export const forAnyPage =
  <Args extends unknown[], Result>(operation: (...args: Args) => Result) =>
  (_page: unknown, ...args: Args): Result =>
    operation(...args);

function isFolder(path: string): boolean {
  try {
    return fs.statSync(path).isDirectory();
  } catch {
    return false;
  }
}

export const fileHandlers = {
  "local:accessSync": forAnyPage(fs.accessSync),
  "local:access": forAnyPage(fs.promises.access),
  "local:mkdirSync": forAnyPage((path: string, options?: fs.MakeDirectoryOptions) => {
    fs.mkdirSync(path, options);
  }),
  "local:mkdir": forAnyPage(async (path: string, options?: fs.MakeDirectoryOptions) => {
    await fs.promises.mkdir(path, options);
  }),
  "local:readFileSync": forAnyPage((path: string, options?: ReadOptions) =>
    openContent(fs.readFileSync(path, readingOptions(options))),
  ),
  "local:readFile": forAnyPage(async (path: string, options?: ReadOptions) =>
    openContent(await fs.promises.readFile(path, readingOptions(options))),
  ),
  "local:writeFileSync": forAnyPage(
    (path: string, data: string | Uint8Array, options?: WriteOptions) =>
      fs.writeFileSync(path, data, writingOptions(options)),
  ),
  "local:writeFile": forAnyPage(
    (path: string, data: string | Uint8Array | Uint8Array[], options?: WriteOptions) =>
      fs.promises.writeFile(path, data, writingOptions(options)),
  ),
  "local:rmSync": forAnyPage(fs.rmSync),
  "local:rm": forAnyPage(fs.promises.rm),
  "local:readdirSync": forAnyPage((path: string) => fs.readdirSync(path)),
  "local:readdir": forAnyPage((path: string) => fs.promises.readdir(path)),
  "local:copyFileSync": forAnyPage((from: string, to: string) => fs.copyFileSync(from, to)),
  "local:copyFile": forAnyPage((from: string, to: string) => fs.promises.copyFile(from, to)),
  "local:renameSync": forAnyPage(fs.renameSync),
  "local:rename": forAnyPage(fs.promises.rename),
  "local:existsSync": forAnyPage(fs.existsSync),
  "local:isDirectorySync": forAnyPage(isFolder),
  "local:isDirectory": forAnyPage((path: string) =>
    fs.promises.stat(path).then(
      (facts) => facts.isDirectory(),
      () => false,
    ),
  ),
  "local:fileSize": forAnyPage(async (path: string) => (await fs.promises.stat(path)).size),
};
