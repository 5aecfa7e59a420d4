/** The script that runs in an embedded page before the page's own. */
import { readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { acceptScriptCookies } from "./login-cookies";

/** Runs a preload script as Electron does, with a module `electron` for scripts in a sandbox. */
function runPreload(preload: (require: () => object, module: object) => void): void {
  const contextBridge = {
    executeInMainWorld: ({ func, args = [] }: Electron.ExecutionScript): unknown => func(...args),
  };
  preload(() => ({ contextBridge }), { exports: {} });
}

function readPreload(path: string): string {
  try {
    return readFileSync(path.startsWith("file:") ? fileURLToPath(path) : path, "utf8");
  } catch (error) {
    console.error("The preload script of an embedded page can't be read:", error);
    return "";
  }
}

export const buildPageScript = (preload: string | undefined): string =>
  // Frames inside the embedded page run this script, too.
  `if (parent === top && parent !== window) {
    (${acceptScriptCookies})();
    (${runPreload})((require, module) => {${preload ? readPreload(preload) : ""}
    });
  }`;

/**
 * Turns off the scripts of PDF files, which could cover the window with endless dialogs. Runs in the
 * frames inside an embedded page, and changes the one in which the browser shows a PDF.
 */
function refusePdfScripts(): void {
  if (location.protocol !== "chrome-extension:") return;
  const answer = { setting: "block" };
  const { javascript } = Reflect.get(globalThis, "chrome").contentSettings;
  javascript.get = (_details: object, done?: (given: object) => void) => {
    done?.(answer);
    return Promise.resolve(answer);
  };
}

export const innerFrameScript = `(${refusePdfScripts})();`;
