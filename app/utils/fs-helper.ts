/**
 * File helpers, each asynchronous and synchronous. Pages create them from the page bridge's
 * services, the main process from Node.js.
 */
import fuid from "./fuid";

export interface TextOptions {
  encoding: string;
  flag?: string;
}

type Recursive = { recursive?: boolean };
type NewFolder = Recursive & { mode?: number };
type Removal = Recursive & { force?: boolean };

/** The services that the helpers need. `localAPI` implements them. */
export interface FileServices {
  pathDirname(path: string): string;
  pathJoin(...parts: string[]): string;
  pathResolve(...parts: string[]): string;
  fsAccessSync(path: string): void;
  fsAccessPromise(path: string): Promise<void>;
  fsMkdirSync(path: string, options?: NewFolder): void;
  fsMkdirPromise(path: string, options?: NewFolder): Promise<void>;
  fsReadFileSync(path: string, options: TextOptions): string;
  fsReadFilePromise(path: string, options: TextOptions): Promise<string>;
  fsWriteFileSync(path: string, data: string | Uint8Array, options?: Partial<TextOptions>): void;
  fsWriteFilePromise(
    path: string,
    data: string | Uint8Array,
    options?: Partial<TextOptions>,
  ): Promise<void>;
  fsRmSync(path: string, options?: Removal): void;
  fsRmPromise(path: string, options?: Removal): Promise<void>;
  fsReaddirSync(path: string): string[];
  fsReaddirPromise(path: string): Promise<string[]>;
  fsCopyFileSync(source: string, target: string): void;
  fsCopyFilePromise(source: string, target: string): Promise<void>;
  fsRenameSync(oldPath: string, newPath: string): void;
  fsRenamePromise(oldPath: string, newPath: string): Promise<void>;
  fsIsDirectory(path: string): boolean;
  fsIsDirectoryPromise(path: string): Promise<boolean>;
}

export interface JsonOptions extends Partial<TextOptions> {
  /** Throws an error instead of returning null. */
  throws?: boolean;
}

/** Removes a byte order mark, which isn't valid JSON. */
const parseJson = (text: string): unknown => JSON.parse(text.replace(/^\uFEFF/, ""));

const utf8: TextOptions = { encoding: "utf8" };
const wholeTree = { recursive: true, force: true };

export function createFileHelpers(services: FileServices) {
  const { pathDirname, pathJoin, pathResolve } = services;
  const isDirectory = services.fsIsDirectoryPromise;
  const isDirectorySync = services.fsIsDirectory;

  const pathExists = (path: string): Promise<boolean> =>
    services.fsAccessPromise(path).then(
      () => true,
      () => false,
    );

  function pathExistsSync(path: string): boolean {
    try {
      services.fsAccessSync(path);
      return true;
    } catch {
      return false;
    }
  }

  const mkdirs = (path: string, options: NewFolder = { recursive: true }): Promise<void> =>
    services.fsMkdirPromise(path, options);
  const mkdirsSync = (path: string, options: NewFolder = { recursive: true }): void =>
    services.fsMkdirSync(path, options);

  async function ensureDir(path: string): Promise<void> {
    if (!(await pathExists(path))) await mkdirs(path);
  }

  function ensureDirSync(path: string): void {
    if (!pathExistsSync(path)) mkdirsSync(path);
  }

  const readFile = (path: string, options: Partial<TextOptions> = {}): Promise<string> =>
    services.fsReadFilePromise(path, { ...utf8, ...options });
  const readFileSync = (path: string, options: Partial<TextOptions> = {}): string =>
    services.fsReadFileSync(path, { ...utf8, ...options });

  async function readJson(
    path: string,
    { throws = false, ...options }: JsonOptions = {},
  ): Promise<unknown> {
    try {
      return parseJson(await readFile(path, options));
    } catch (error) {
      if (throws) throw error;
      return null;
    }
  }

  function readJsonSync(path: string, { throws = false, ...options }: JsonOptions = {}): unknown {
    try {
      const text = readFileSync(path, options);
      return text === "" ? null : parseJson(text);
    } catch (error) {
      if (throws) throw error;
      return null;
    }
  }

  async function outputFile(
    path: string,
    data: string | Uint8Array,
    options: Partial<TextOptions> = utf8,
  ): Promise<void> {
    await ensureDir(pathDirname(path));
    await services.fsWriteFilePromise(path, data, options);
  }

  function outputFileSync(
    path: string,
    data: string | Uint8Array,
    options: Partial<TextOptions> = utf8,
  ): void {
    ensureDirSync(pathDirname(path));
    services.fsWriteFileSync(path, data, options);
  }

  // Written to a temporary file first, so that a full disk doesn't leave an incomplete file.
  const getDraftPath = (path: string): string => `${path}.${fuid()}.tmp`;

  async function outputJson(path: string, data: unknown, indent = 2): Promise<void> {
    const draft = getDraftPath(path);
    try {
      await outputFile(draft, JSON.stringify(data, null, indent));
      await services.fsRenamePromise(draft, path);
    } catch (error) {
      await remove(draft);
      throw error;
    }
  }

  function outputJsonSync(path: string, data: unknown, indent = 2): void {
    const draft = getDraftPath(path);
    try {
      outputFileSync(draft, JSON.stringify(data, null, indent));
      services.fsRenameSync(draft, path);
    } catch (error) {
      removeSync(draft);
      throw error;
    }
  }

  const remove = (path: string): Promise<void> => services.fsRmPromise(path, wholeTree);
  const removeSync = (path: string): void => services.fsRmSync(path, wholeTree);

  async function emptyDir(path: string): Promise<void> {
    const names = await services.fsReaddirPromise(path).catch(() => null);
    if (!names) return mkdirs(path);
    await Promise.all(names.map((name) => remove(pathJoin(path, name))));
  }

  function emptyDirSync(path: string): void {
    let names: string[];
    try {
      names = services.fsReaddirSync(path);
    } catch {
      mkdirsSync(path);
      return;
    }
    for (const name of names) removeSync(pathJoin(path, name));
  }

  /** Copying a folder into itself would never end. */
  function refuseCopyIntoItself(source: string, target: string): void {
    const folder = pathResolve(source);
    for (let path = pathResolve(target); ; path = pathDirname(path)) {
      if (path === folder) throw new Error(`Cannot copy "${source}" into itself.`);
      if (pathDirname(path) === path) return;
    }
  }

  async function copyDir(source: string, target: string): Promise<void> {
    refuseCopyIntoItself(source, target);
    await mkdirs(target);
    for (const name of await services.fsReaddirPromise(source)) {
      const [from, to] = [pathJoin(source, name), pathJoin(target, name)];
      await ((await isDirectory(from)) ? copyDir(from, to) : copyFile(from, to));
    }
  }

  function copyDirSync(source: string, target: string): void {
    refuseCopyIntoItself(source, target);
    mkdirsSync(target);
    for (const name of services.fsReaddirSync(source)) {
      const [from, to] = [pathJoin(source, name), pathJoin(target, name)];
      if (isDirectorySync(from)) copyDirSync(from, to);
      else copyFileSync(from, to);
    }
  }

  const copyFile = services.fsCopyFilePromise;
  const copyFileSync = services.fsCopyFileSync;

  async function copy(source: string, target: string): Promise<void> {
    if (await isDirectory(source)) return copyDir(source, target);
    await ensureDir(pathDirname(target));
    await copyFile(source, target);
  }

  function copySync(source: string, target: string): void {
    if (isDirectorySync(source)) {
      copyDirSync(source, target);
      return;
    }
    ensureDirSync(pathDirname(target));
    copyFileSync(source, target);
  }

  return {
    pathExists,
    pathExistsSync,
    isDirectory,
    isDirectorySync,
    mkdirs,
    mkdirsSync,
    ensureDir,
    ensureDirSync,
    readFile,
    readFileSync,
    readJson,
    readJSON: readJson,
    readJsonSync,
    readJSONSync: readJsonSync,
    outputFile,
    outputFileSync,
    outputJson,
    outputJSON: outputJson,
    outputJsonSync,
    outputJSONSync: outputJsonSync,
    remove,
    removeSync,
    emptyDir,
    emptyDirSync,
    copyDir,
    copyDirSync,
    copyFile,
    copyFileSync,
    copy,
    copySync,
    readdir: services.fsReaddirPromise,
    rename: services.fsRenamePromise,
    renameSync: services.fsRenameSync,
  };
}
