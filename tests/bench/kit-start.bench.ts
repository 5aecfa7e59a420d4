/*
 * Measures what the large controls add to the start of a page that shows just a button. Two
 * bundles are built into a temporary folder, one with the button alone and one that also imports
 * the controls in HEAVY. One browser page then opens them by turns, and a start ends when the
 * button is visible.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { findBrowser } from "@host/engine/program";
import { build } from "esbuild";
import { chromium } from "playwright";
import { expect, test } from "vitest";
import { compare } from "./ratio";

const BUTTON = `
  import { createRoot } from "react-dom/client";
  import { createElement } from "react";
  import kit from "@/components";
  createRoot(document.body).render(createElement(kit.Button, { label: "Start" }));
`;
/** Controls with large packages, which are loaded on first use. */
const HEAVY = ["highlight-code", "cropper", "time-range-picker", "emoji-picker"];

test("the share of unused controls in the start of a page", async () => {
  const folder = mkdtempSync(join(tmpdir(), "kit-bench-"));
  // Chromium refuses module scripts on pages from the file system unless this flag is given.
  const browser = await chromium.launch({
    executablePath: findBrowser(),
    args: ["--allow-file-access-from-files"],
  });
  try {
    const page = await browser.newPage();
    const createStart = async (name: string, contents: string) => {
      // Splitting puts dynamically imported code into files of its own, so each bundle gets its
      // own folder. The entry comes from stdin, which is why the page loads stdin.js.
      await build({
        stdin: { contents, resolveDir: process.cwd(), loader: "tsx", sourcefile: `${name}.tsx` },
        bundle: true,
        minify: true,
        splitting: true,
        format: "esm",
        jsx: "automatic",
        loader: { ".css": "empty" },
        outdir: join(folder, name),
        define: { "process.env.NODE_ENV": '"production"' },
      });
      const file = join(folder, `${name}.html`);
      const script = `<script type="module" src="./${name}/stdin.js"></script>`;
      writeFileSync(file, `<!doctype html><meta charset="utf-8"><body>${script}</body>`);
      return async () => {
        await page.goto(pathToFileURL(file).href);
        await page.waitForSelector("button");
      };
    };
    const imports = HEAVY.map(
      (name, index) => `import * as part${index} from "@/components/${name}";`,
    );
    // Assigning the modules to a global keeps the bundler from dropping them as unused. The list
    // becomes part0,part1,part2,part3 in the script.
    const uses = HEAVY.map((_, index) => `part${index}`);
    await compare({
      name: "a page with the whole kit that shows a button, against one without the large controls",
      baseline: await createStart("small", BUTTON),
      subject: await createStart(
        "whole",
        `${imports.join("\n")}\nglobalThis.parts = [${uses}];\n${BUTTON}`,
      ),
      atMost: 1.3,
      rounds: 15,
    });
    // The baseline has no such global, so this also shows that the page opened last was the one
    // with all the controls.
    expect(await page.evaluate("parts.length")).toBe(HEAVY.length);
  } finally {
    await browser.close();
    rmSync(folder, { recursive: true });
  }
});
