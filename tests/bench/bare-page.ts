/** What any page of the application needs: a script that draws one field with React, as soon as it can. */
import { cpSync, rmSync } from "node:fs";
import { join } from "node:path";
import { buildFolder } from "@root/scripts/build.mjs";
import type { Application } from "@tests/e2e/harness/application";
import { build } from "esbuild";

const BARE_PAGE = `
  import { createRoot } from "react-dom/client";
  const holder = document.getElementById("app-container");
  createRoot(holder).render(<input id="account" autoFocus />);
  requestIdleCallback(() => {
    document.getElementById("loading").remove();
    performance.mark("uiRenderFinish");
  });
`;

export async function buildBarePage(): Promise<string> {
  const { outputFiles } = await build({
    stdin: { contents: BARE_PAGE, loader: "tsx", resolveDir: process.cwd() },
    bundle: true,
    minify: true,
    format: "esm",
    jsx: "automatic",
    define: { "process.env.NODE_ENV": '"production"' },
    write: false,
  });
  return outputFiles[0]?.text ?? "";
}

/** Gives a running application scripts of its own, which can be replaced. Returns their folder. */
export function copyScripts({ folder }: Application): string {
  const app = join(folder, "installation", "app");
  rmSync(app);
  cpSync(join(buildFolder, "app"), app, { recursive: true });
  return join(app, "dist");
}
