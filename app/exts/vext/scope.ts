/**
 * The names that extension code sees: the language, timers, the console and the extension API. The
 * page's other global names are undefined for it. This keeps rights clear, but is no barrier against
 * hostile code: `Function` still reaches the page.
 */
import { checkExtensionAPIPermission } from "./permissions";

const LANGUAGE = `
  AggregateError Array ArrayBuffer AsyncDisposableStack Atomics BigInt BigInt64Array BigUint64Array
  Boolean DataView Date DisposableStack Error EvalError FinalizationRegistry Float16Array
  Float32Array Float64Array Function Infinity Int16Array Int32Array Int8Array Intl Iterator JSON Map
  Math NaN Number Object Promise Proxy RangeError ReferenceError Reflect RegExp Set
  SharedArrayBuffer String SuppressedError Symbol SyntaxError TypeError URIError Uint16Array
  Uint32Array Uint8Array Uint8ClampedArray WeakMap WeakRef WeakSet decodeURI decodeURIComponent
  encodeURI encodeURIComponent escape isFinite isNaN parseFloat parseInt undefined unescape
`
  .trim()
  .split(/\s+/)
  .filter((name) => name in globalThis);

/** The page's timers would call back with the page as `this`, and run texts as its own script. */
const wrapTimer =
  (start: (callback: () => void, delay?: number) => unknown) =>
  (callback: unknown, delay?: number, ...args: readonly unknown[]): unknown => {
    if (typeof callback !== "function") {
      throw new TypeError("The callback of a timer must be a function.");
    }
    return start(() => Reflect.apply(callback, undefined, args), delay);
  };

const timers = {
  setTimeout: wrapTimer((callback, delay) => setTimeout(callback, delay)),
  setInterval: wrapTimer((callback, delay) => setInterval(callback, delay)),
  clearTimeout: (id?: number) => clearTimeout(id),
  clearInterval: (id?: number) => clearInterval(id),
};

/** Creates the global object of an extension's code. */
export function createGlobalObject(
  extension: string,
  require: (moduleName: string) => unknown,
): Record<string, unknown> {
  const mayUse = (api: string) => checkExtensionAPIPermission(extension, api);
  const api = require("vext/*");
  const own: Record<string, unknown> = {
    ...Object.fromEntries(LANGUAGE.map((name) => [name, Reflect.get(globalThis, name)])),
    ...timers,
    console,
    require,
    document: mayUse("window.document") ? globalThis.document : {},
    window: mayUse("window.window") ? globalThis.window : {},
    vext: api,
    Vext: api,
  };
  for (const name of ["global", "globalThis", "self"]) own[name] = own;
  return own;
}

/**
 * Resolves the names that aren't parameters of the code: those that the code has added to its global
 * object, and the page's, which are hidden.
 */
export const createScope = (own: Record<string, unknown>): object =>
  new Proxy(own, {
    has: (_, name) => name in own || name in globalThis,
    // biome-ignore lint/security/noGlobalEval: code that evaluates texts does it within its own scope
    get: (_, name) => (name === "eval" ? globalThis.eval : Reflect.get(own, name)),
  });
