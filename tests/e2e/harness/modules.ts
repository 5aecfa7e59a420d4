import { fileURLToPath } from "node:url";
import { build } from "esbuild";
import type { Page } from "playwright-core";

export async function bundleForPage(path: string): Promise<string> {
  const { outputFiles } = await build({
    entryPoints: [path],
    bundle: true,
    write: false,
    format: "iife",
    target: "chrome130",
    logLevel: "warning",
    tsconfig: fileURLToPath(new URL("../../../tsconfig.json", import.meta.url)),
  });
  return outputFiles[0]?.text ?? "";
}

/** Runs a bundle in a page, once its bridge is there. */
export async function loadIntoPage(page: Page, script: string): Promise<void> {
  await page.waitForFunction(() => typeof shellAPI === "object", null, { polling: 50 });
  // The page's content policy refuses a script element.
  await page.evaluate(`${script}\nvoid 0`);
}
