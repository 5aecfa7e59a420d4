/**
 * Replaces the page bridge in tests. Import it before any module that uses the desktop. Files are
 * kept in memory; all other calls do nothing unless a test defines them.
 */
import { bufferFrom, joinBuffers } from "@/context-bridge/bytes";
import { decrypt, encrypt } from "@/context-bridge/cipher";
import { createPaths } from "@/context-bridge/paths";

/**
 * Parameters of type never let functions with any parameter list be stored under this type.
 */
type Member = (...args: never[]) => unknown;

/**
 * Operations resolve their paths with this before they use `files`, so its keys have to be
 * absolute paths.
 */
const paths = createPaths({ isWindows: false, workingFolder: "/" });

/** File contents by path; null for folders. */
export const files = new Map<string, Uint8Array | null>([["/", null]]);

class MissingError extends Error {
  /**
   * Node's file system errors carry the same code, so callers can tell a missing file from other
   * failures.
   */
  readonly code = "ENOENT";

  constructor(path: string) {
    super(`ENOENT: no such file or directory, '${path}'`);
  }
}

function access(path: string): void {
  if (!files.has(paths.resolve(path))) throw new MissingError(path);
}

function mkdir(path: string): void {
  const folder = paths.resolve(path);
  // Parents are created first, down from "/": for "/a/b" the entries are "/", "/a" and "/a/b".
  if (folder !== "/") mkdir(paths.dirname(folder));
  // An existing entry keeps its value, so repeating the call doesn't empty anything.
  files.set(folder, files.get(folder) ?? null);
}

function readFile(path: string, options?: unknown): string | Uint8Array {
  const content = files.get(paths.resolve(path));
  // Folders (null) and unknown paths (undefined) both end here. An empty file is still an object
  // and can be read.
  if (!content) throw new MissingError(path);
  // Any options mean text, whatever encoding they name. Without options the caller gets the stored
  // array itself, not a copy.
  return options ? new TextDecoder().decode(content) : content;
}

function writeFile(
  path: string,
  data: string | Uint8Array | Uint8Array[],
  options?: { flag?: string },
): void {
  access(paths.dirname(path));
  // `flat` turns a single array of bytes into a list of one, because typed arrays aren't
  // flattened.
  const content =
    typeof data === "string" ? new TextEncoder().encode(data) : joinBuffers([data].flat());
  // Appending to a file that doesn't exist yet starts a new one.
  const before = options?.flag === "a" ? files.get(paths.resolve(path)) : undefined;
  files.set(paths.resolve(path), before ? joinBuffers([before, content]) : content);
}

/**
 * The added slash keeps "/ab" from counting as part of "/a".
 */
const isBelow = (path: string, folder: string): boolean =>
  path === folder || path.startsWith(`${folder}/`);

function rm(path: string): void {
  // A path without entries is no error here.
  for (const name of [...files.keys()]) if (isBelow(name, paths.resolve(path))) files.delete(name);
}

function readdir(path: string): string[] {
  access(path);
  const folder = paths.resolve(path);
  // Only direct children remain: "/a/b/c" belongs to "/a/b", not to "/a". The first condition
  // matters for "/", which is its own parent.
  return [...files.keys()]
    .filter((name) => name !== folder && paths.dirname(name) === folder)
    .map((name) => paths.basename(name));
}

function copyFile(from: string, to: string): void {
  writeFile(to, readFile(from));
}

function rename(from: string, to: string): void {
  const [source, target] = [paths.resolve(from), paths.resolve(to)];
  access(source);
  // Loops over a copy, because a map also visits entries that are added during the loop.
  for (const [name, content] of [...files]) {
    if (!isBelow(name, source)) continue;
    files.delete(name);
    // Renaming "/a" to "/b" turns "/a/x" into "/b/x"; the rest after the old path is kept.
    files.set(`${target}${name.slice(source.length)}`, content);
  }
}

/**
 * A missing path gives undefined rather than null, so it isn't a folder.
 */
const isDirectory = (path: string): boolean => files.get(paths.resolve(path)) === null;

/**
 * Each name yields two members of the bridge: `Access` becomes `fsAccessSync` and
 * `fsAccessPromise`. In the second, a thrown error becomes a rejection.
 */
const blocking: Record<string, Member> = {
  Access: access,
  Mkdir: mkdir,
  ReadFile: readFile,
  WriteFile: writeFile,
  Rm: rm,
  Readdir: readdir,
  CopyFile: copyFile,
  Rename: rename,
};

const fileServices = Object.fromEntries(
  Object.entries(blocking).flatMap(([name, operation]): [string, Member][] => [
    [`fs${name}Sync`, operation],
    [`fs${name}Promise`, async (...args: never[]) => operation(...args)],
  ]),
);

/** Undefined members become functions that do nothing. */
const quiet = <T extends object>(members: T): T =>
  new Proxy(members, {
    // Looked up at each access, so a member that a test assigns later takes effect at once.
    get: (target, name) => (name in target ? Reflect.get(target, name) : () => undefined),
  });

const folders: Record<string, string> = { exe: "/opt/tavrix/tavrix" };

export const bridge = {
  localAPI: quiet({
    ...Object.fromEntries(
      Object.entries(paths).map(([name, operation]) => [
        `path${name[0]?.toUpperCase()}${name.slice(1)}`,
        operation,
      ]),
    ),
    ...fileServices,
    fsExistsSync: (path: string) => files.has(paths.resolve(path)),
    fsIsDirectory: isDirectory,
    fsIsDirectoryPromise: async (path: string) => isDirectory(path),
    fsFileSizePromise: async (path: string) => readFile(path).length,
    osPlatform: () => "linux",
    osUptime: () => 1,
    processArch: "x64",
    processVersions: {},
    processEnv: {},
    processArgv: [],
    BufferFrom: bufferFrom,
    BufferConcat: joinBuffers,
    encrypt,
    decrypt,
  }),
  shellAPI: quiet({
    getLocale: () => "en-US",
    getPath: (name: string) => folders[name] ?? `/home/user/${name}`,
    getAppPath: () => "/opt/tavrix/app",
    currentWindow: quiet({}),
    currentWebContents: quiet({}),
    ipc: { send: quiet({}), on: quiet({}) },
  }),
  tavoAPI: quiet({ changeLang: async () => undefined }),
  pageEnvironment: { ENTRY: "main", WIN_NAME: "main-1" },
};

// Modules use these objects as globals, so they must exist before such a module is evaluated.
Object.assign(globalThis, bridge);
