/** Scripts of packages that run in an embedded page before the page's own scripts. */
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { app } from "electron";
import { md5 } from "@/utils/md5";

/**
 * A page has only one preload script, the bridge. Writes a copy of the bridge that also contains the
 * package's script, and returns its path. The bridge runs that script among those of the page, because a
 * preload script has more rights.
 */
export function addStartScript(bridge: string, address: string): string {
  // Fails unless the text is a whole function body, which can't reach the code around it.
  const script = new Function(readFileSync(fileURLToPath(address), "utf8"));
  const folder = join(app.getPath("userData"), "start-scripts");
  const path = join(folder, `${md5(address)}.js`);
  mkdirSync(folder, { recursive: true });
  // The function sees the page's own modules, if any, and not those of the preload script.
  const declaration = `const startScript = ((require, module, exports) => ${script})(
    globalThis.require, globalThis.module, globalThis.exports);`;
  writeFileSync(path, `${declaration}\n${readFileSync(bridge, "utf8")}`);
  return path;
}
