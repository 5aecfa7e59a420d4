import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "esbuild";
import { chromium } from "playwright";
import { expect, test } from "vitest";
import { compare } from "./ratio";

/** What every page loads before anything of its own. */
const FOUNDATION = `
  import "@/utils/log";
  import "@/config";
  import "@/core/events";
  import "@/core/commander";
  import "@/core/context-menu";
  import "@/core/local-config";
  import "@/core/db";
  import "@/core/db/datastore";
  import "@/core/db/entity";
  import { initLang } from "@/core/lang";
  await initLang();
`;

test("the foundation's share of a page's start", async () => {
  const bundle = await build({
    stdin: { contents: FOUNDATION, resolveDir: process.cwd() },
    bundle: true,
    minify: true,
    format: "esm",
    write: false,
  });
  const code = bundle.outputFiles[0]?.text ?? "";
  const folder = mkdtempSync(join(tmpdir(), "start-bench-"));
  const browser = await chromium.launch({
    executablePath: process.env.TAVRIX_BROWSER ?? "/usr/bin/chromium",
  });
  try {
    const page = await browser.newPage();
    const open = (name: string, script: string) => {
      const file = join(folder, `${name}.html`);
      writeFileSync(
        file,
        `<!doctype html><meta charset="utf-8"><script type="module">${script}</script>`,
      );
      return async () => {
        await page.goto(pathToFileURL(file).href);
      };
    };
    await compare({
      name: "a page with the foundation against an empty one of the same size",
      baseline: open("empty", `/*${code.replaceAll("*/", "* ")}*/`),
      subject: open("foundation", code.replaceAll("</script", "<\\/script")),
      atMost: 1.1,
      rounds: 41,
    });
    expect(await page.evaluate("$lang.name")).toBe("zh-cn");
  } finally {
    await browser.close();
    rmSync(folder, { recursive: true });
  }
});
