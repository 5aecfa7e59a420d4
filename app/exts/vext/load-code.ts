/** Runs the main files of packages. */
import { platform } from "@/platform";
import { extensionRequire } from "./api";
import { createGlobalObject, createScope } from "./scope";

type Run = (this: unknown) => void;
type OpenScope = (scope: object) => (...values: readonly unknown[]) => Run;

const files = new Map<string, string>();

/**
 * Reads several main files at the same time, for the calls of `evalCodeFromFile` that directly follow.
 * Reading them one by one there would block the window. Files that can't be read are reported there,
 * too.
 */
export async function readCodeAhead(paths: readonly string[]): Promise<void> {
  const { readFile } = platform.modules.fs;
  const results = await Promise.allSettled(paths.map((path) => readFile(path)));
  for (const [index, path] of paths.entries()) {
    const result = results[index];
    if (result?.status === "fulfilled") files.set(path, result.value);
  }
  // If the code isn't run now, the file can change until then.
  setTimeout(() => files.clear());
}

function readCode(extension: string, path: string): string {
  const code = files.get(path);
  // A later load must not run an old version.
  files.delete(path);
  try {
    return code ?? platform.modules.fs.readFileSync(path);
  } catch (cause) {
    throw new Error(`Cannot load module from "${path}" for extension "${extension}".`, { cause });
  }
}

const getSourceAddress = (path: string): string => encodeURI(`file://${path}`);

/**
 * Wraps code in a function of its scope. Names that are passed as parameters are as fast as in a plain
 * script; all others take the slow way through `with`. The code is strict, because `this` would be the
 * page in all its functions otherwise, and it begins on the first line, so that errors name the
 * right one.
 */
export const injectCode = (path: string, names: readonly string[], code: string): string =>
  `(function(){with(arguments[0])return function(${names}){"use strict";return function(){${code}
}}})
//# sourceURL=${getSourceAddress(path)}`;

/** The stack of a syntax error doesn't say where it is in the code, but the page's error event does. */
function addPlace(error: unknown, path: string): void {
  if (!(error instanceof SyntaxError) || !("reportError" in globalThis)) return;
  const note = (event: ErrorEvent): void => {
    event.preventDefault();
    event.stopImmediatePropagation();
    error.stack = `${error}\n    at ${getSourceAddress(path)}:${event.lineno}`;
  };
  window.addEventListener("error", note, true);
  reportError(error);
  window.removeEventListener("error", note, true);
}

function compile(path: string, names: readonly string[], code: string): OpenScope {
  try {
    // biome-ignore lint/security/noGlobalEval: running the code of packages is this module's job
    return globalThis.eval(injectCode(path, names, code));
  } catch (error) {
    addPlace(error, path);
    throw error;
  }
}

/**
 * Runs a package's main file and returns what it exports. The code sees the page's `document` and
 * `window` only with the permissions for them. Throws the errors of the code.
 */
export function evalCodeFromFile(extension: string, path: string): unknown {
  const code = readCode(extension, path);
  const require = (moduleName: string) => extensionRequire(extension, moduleName);
  const own = createGlobalObject(extension, require);
  const module: { exports: unknown } = { exports: {} };
  const values = { ...own, module, exports: module.exports };
  try {
    const open = compile(path, Object.keys(values), code);
    const run = open(createScope(own))(...Object.values(values));
    Reflect.apply(run, own, []);
  } catch (error) {
    console.error("eval failed", error);
    throw error;
  }
  return module.exports;
}
