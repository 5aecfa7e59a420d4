/**
 * Builds the application into one folder: `app` (page file, scripts, media), beside it `lang`,
 * `build-in`, `bin` and the start program. Rebuilds only what changed since the last build.
 */
import { execFileSync } from "node:child_process";
import { createHash } from "node:crypto";
import {
  chmodSync,
  copyFileSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { join, relative } from "node:path";
import { pathToFileURL } from "node:url";
import { drawEmojiPictures } from "./emoji-pictures.mjs";
import { withLock } from "./lock.mjs";
import { root } from "./setup.mjs";

export const buildFolder = process.env.TAVRIX_BUILD ?? join(root, "build");
const dist = join(buildFolder, "app", "dist");
export const serverProgram = join(buildFolder, "dev-server", "server.mjs");

const isSource = (name) => !/\.(test|samples)\.tsx?$/.test(name);

function* filesBelow(path) {
  if (!existsSync(path)) return;
  if (statSync(path).isFile()) {
    yield path;
    return;
  }
  for (const entry of readdirSync(path, { withFileTypes: true })) {
    if (entry.isDirectory()) yield* filesBelow(join(path, entry.name));
    else if (entry.isFile()) yield join(path, entry.name);
  }
}

function fingerprint(paths, accept) {
  // The server's bundle contains the folder's path, so a moved folder is built again.
  const hash = createHash("sha256").update(root);
  for (const path of paths) {
    for (const file of filesBelow(join(root, path))) {
      if (!accept(file)) continue;
      const { mtimeMs, size } = statSync(file);
      hash.update(`${relative(root, file)} ${mtimeMs} ${size}\n`);
    }
  }
  return hash.digest("hex");
}

/** Runs a build step if its sources changed, and remembers their state once it has succeeded. */
async function step(name, sources, build, accept = isSource) {
  const always = ["package-lock.json", "scripts/build.mjs", "tsconfig.json"];
  const state = fingerprint([...always, ...sources], accept);
  const stamp = join(buildFolder, `.${name}`);
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === state) return;
  rmSync(stamp, { force: true });
  await build();
  writeFileSync(stamp, state);
}

function sourceCommit() {
  try {
    return execFileSync("git", ["rev-parse", "HEAD"], {
      cwd: root,
      encoding: "utf8",
      stdio: ["ignore", "pipe", "ignore"],
    }).trim();
  } catch {
    // Built from sources without their history.
    return "";
  }
}

/** Information about the build, which is added to the manifest. */
const define = {
  BUILD_FACTS: JSON.stringify({ commit: sourceCommit(), buildTime: new Date().toISOString() }),
};

const nodeBundle = {
  absWorkingDir: root,
  bundle: true,
  define,
  platform: "node",
  target: "node20",
  format: "esm",
  outExtension: { ".js": ".mjs" },
  sourcemap: true,
  logLevel: "warning",
  // Bundled CommonJS packages use `require` for Node.js modules.
  banner: {
    js: 'import { createRequire as __createRequire } from "node:module"; const require = __createRequire(import.meta.url);',
  },
};

const pageBundle = {
  absWorkingDir: root,
  bundle: true,
  define,
  platform: "browser",
  target: "chrome130",
  format: "iife",
  sourcemap: true,
  logLevel: "warning",
};

/** The workers of the host need separate files. */
function workerEntries() {
  const files = [...filesBelow(join(root, "host"))].filter((file) =>
    /(^|[-/])worker\.ts$/.test(file),
  );
  return Object.fromEntries(
    files.map((file) => {
      const name = relative(join(root, "host"), file).replace(/\.ts$/, "").replaceAll("/", "-");
      return [`host-${name}`, file];
    }),
  );
}

async function buildHostBundles() {
  const { build } = await import("esbuild");
  mkdirSync(dist, { recursive: true });
  // Parts of the last build, whose names end with a hash.
  for (const name of readdirSync(dist))
    if (/-[A-Z0-9]{8}\.mjs(\.map)?$/.test(name)) rmSync(join(dist, name));
  await build({
    ...nodeBundle,
    entryPoints: { main: join(root, "app/main/index.ts"), ...workerEntries() },
    outdir: dist,
    // Puts what isn't needed for the start into files of its own.
    splitting: true,
    alias: { electron: join(root, "host/index.ts") },
  });
  await build({
    ...pageBundle,
    entryPoints: { bridge: join(root, "app/context-bridge/index.ts") },
    outdir: dist,
    alias: { electron: join(root, "host/page/index.ts") },
    // With Electron, the bridge is already loaded before the page.
    banner: { js: 'if (!("shellAPI" in window)) {' },
    footer: { js: "}" },
  });
  await build({
    ...pageBundle,
    entryPoints: { "host-frame": join(root, "host/frame/index.ts") },
    outdir: dist,
  });
  await build({
    ...pageBundle,
    entryPoints: { "screenshot-bridge": join(root, "app/context-bridge/screenshot.ts") },
    outdir: dist,
    alias: { electron: join(root, "host/page/index.ts") },
    banner: { js: 'if (!("screenshotAPI" in window)) {' },
    footer: { js: "}" },
  });
  await build({
    ...pageBundle,
    entryPoints: {
      "dist/start": join(root, "app/page-start/index.ts"),
      "dist/screenshot": join(root, "app/screenshot/index.ts"),
    },
    outdir: join(buildFolder, "app"),
  });
  await build({
    ...pageBundle,
    entryPoints: { theme: join(root, themeFile) },
    outdir: dist,
  });
  // Embedded pages load this script in the form that Electron expects.
  await build({
    ...pageBundle,
    format: "cjs",
    external: ["electron"],
    sourcemap: false,
    entryPoints: { "webapp-bridge": join(root, "app/assets/webapp-bridge.ts") },
    outdir: join(buildFolder, "app/assets"),
  });
}

async function buildElectronBundles() {
  const { build } = await import("esbuild");
  const shared = {
    format: "cjs",
    platform: "node",
    banner: {},
    external: ["electron"],
    outExtension: { ".js": ".cjs" },
  };
  await build({
    ...nodeBundle,
    ...shared,
    entryPoints: { "electron-main": join(root, "app/main/index.ts") },
    outdir: dist,
  });
  await build({
    ...pageBundle,
    ...shared,
    entryPoints: {
      preload: join(root, "app/context-bridge/index.ts"),
      "preload-screenshot": join(root, "app/context-bridge/screenshot.ts"),
    },
    outdir: dist,
  });
}

/** Packages with native parts can't be bundled. They are loaded from where they are installed. */
const nativePackages = {
  name: "native packages",
  setup(build) {
    build.onResolve({ filter: /^@resvg\/resvg-js$/ }, ({ path }) => ({
      path: import.meta.resolve(path),
      external: true,
    }));
  },
};

/** Imports with "?raw" return the text of a file, as in the unit tests. */
const rawFiles = {
  name: "raw-files",
  setup({ onLoad }) {
    onLoad({ filter: /\.(?:css|js|json|md|html)$/ }, ({ path, suffix }) =>
      suffix === "?raw" ? { contents: readFileSync(path), loader: "text" } : undefined,
    );
  },
};

export async function bundleServer(outdir = join(buildFolder, "dev-server")) {
  const { build } = await import("esbuild");
  await build({
    ...nodeBundle,
    plugins: [nativePackages, rawFiles],
    loader: { ".ogg": "dataurl", ".webm": "dataurl" },
    entryPoints: { server: join(root, "dev-server/main.ts") },
    outdir,
  });
}

function pageEntries() {
  const files = readdirSync(join(root, "app/entries")).filter((name) =>
    /^[a-z]+\.tsx?$/.test(name),
  );
  return Object.fromEntries(
    files.map((name) => [name.replace(/\.tsx?$/, ""), join(root, "app/entries", name)]),
  );
}

/** The client's own theme. Other themes can replace this file, so it isn't part of the other styles. */
const themeFile = "app/style/tokens.css";

const withoutTheme = {
  name: "without-theme",
  enforce: "pre",
  transform: {
    filter: { id: /app\/style\/index\.css$/ },
    handler: (code) => code.replace('@import url("./tokens.css");', ""),
  },
};

/** Measurements also build pages without some of their parts, into a separate folder. */
export async function buildPages(outDir = dist, plugins = []) {
  const { build } = await import("vite");
  rmSync(join(outDir, "parts"), { recursive: true, force: true });
  const { NODE_ENV } = process.env;
  await build({
    configFile: join(root, "vite.config.ts"),
    root,
    base: "./",
    logLevel: "warn",
    publicDir: false,
    define,
    plugins: [withoutTheme, ...plugins],
    build: {
      outDir,
      emptyOutDir: false,
      target: "chrome130",
      assetsInlineLimit: 0,
      chunkSizeWarningLimit: 4000,
      sourcemap: true,
      rolldownOptions: {
        input: pageEntries(),
        output: {
          entryFileNames: "[name].js",
          chunkFileNames: "parts/[name]-[hash].js",
          assetFileNames: "parts/[name]-[hash][extname]",
          // Error panels and logs contain the names of components.
          keepNames: true,
        },
      },
      manifest: true,
    },
    worker: {
      format: "es",
      rolldownOptions: {
        output: {
          entryFileNames: "parts/[name]-[hash].js",
          chunkFileNames: "parts/[name]-[hash].js",
        },
      },
    },
  });
  // The bundler sets NODE_ENV to "production". Tests and other child processes must not inherit it.
  if (NODE_ENV === undefined) delete process.env.NODE_ENV;
  joinEntries(outDir);
}

/**
 * Statement for an entry whose stylesheet contains the given ones. Lazy-loaded chunks add a stylesheet
 * unless the page already has a link to it. The browser doesn't load disabled links.
 */
const markLoaded = (styles) =>
  `for (const file of ${JSON.stringify(styles)}) {
    const href = new URL(file, import.meta.url).href;
    const link = Object.assign(document.createElement("link"), { rel: "stylesheet", disabled: true, href });
    document.head.append(link);
  }`.replaceAll(/\n */g, " ");

/**
 * Lets each entry request everything that it starts with at once. Otherwise the browser finds each script
 * and stylesheet only after it has loaded the one before.
 */
function joinEntries(folder) {
  const manifest = JSON.parse(readFileSync(join(folder, ".vite", "manifest.json"), "utf8"));
  // In the order in which they run.
  const partsOf = (chunk, seen = new Set()) => {
    if (seen.has(chunk)) return [];
    seen.add(chunk);
    return [...(chunk.imports ?? []).flatMap((key) => partsOf(manifest[key], seen)), chunk];
  };
  for (const entry of Object.values(manifest).filter(({ isEntry }) => isEntry)) {
    const parts = partsOf(entry);
    const styles = [...new Set(parts.flatMap(({ css = [] }) => css))];
    const style = styles.map((file) => readFileSync(join(folder, file), "utf8")).join("\n");
    // The page file refers to this name.
    writeFileSync(join(folder, `${entry.name}.css`), style.replaceAll("url(./", "url(./parts/"));

    const script = join(folder, entry.file);
    const imports = parts.slice(0, -1).map(({ file }) => `import "./${file}";`);
    const start = `${imports.join("")} ${markLoaded(styles)}`;
    writeFileSync(script, `${start}\n${readFileSync(script, "utf8")}`);
    const map = JSON.parse(readFileSync(`${script}.map`, "utf8"));
    writeFileSync(`${script}.map`, JSON.stringify({ ...map, mappings: `;${map.mappings}` }));
  }
}

function link(target, path) {
  rmSync(path, { recursive: true, force: true });
  symlinkSync(target, path);
}

function placeFiles() {
  const app = join(buildFolder, "app");
  mkdirSync(join(app, "screenshot"), { recursive: true });
  for (const name of ["index.html", "screenshot/index.html", "package.json"]) {
    copyFileSync(join(root, "app", name), join(app, name));
  }
  link(join(root, "media"), join(app, "media"));
  link(join(root, "app/resources"), join(app, "resources"));
  for (const name of ["lang", "build-in", "bin"]) link(join(root, name), join(buildFolder, name));
  const program = join(buildFolder, "tavrix");
  writeFileSync(
    program,
    `#!/bin/sh
# Starts Tavrix from the folder that contains this file.
here=$(cd "$(dirname "$0")" && pwd)
export TAVRIX_EXE="$here/tavrix" TAVRIX_APP_PATH="$here/app"
exec "\${TAVRIX_NODE:-node}" --enable-source-maps "$here/app/dist/main.mjs" "$@"
`,
  );
  chmodSync(program, 0o755);
}

function withBuildLock(work) {
  mkdirSync(buildFolder, { recursive: true });
  return withLock(join(buildFolder, ".lock"), work);
}

const serverStep = () => step("server", ["dev-server", "app/constants"], () => bundleServer());

/** The development chat server alone. */
export const buildServer = () => withBuildLock(serverStep);

/** @param {{ electron?: boolean }} [options] also bundles for Electron's program */
export async function buildAll({ electron = false } = {}) {
  await withBuildLock(async () => {
    mkdirSync(dist, { recursive: true });
    await Promise.all([
      drawEmojiPictures(),
      serverStep(),
      step("host", ["host", "app"], buildHostBundles),
      electron && step("electron", ["app"], buildElectronBundles),
      // The kit page shows its samples.
      step(
        "pages",
        ["app", "vite.config.ts"],
        () => buildPages(),
        (file) => !/\.test\.tsx?$/.test(file),
      ),
    ]);
    placeFiles();
  });
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  const { setUp } = await import("./setup.mjs");
  await setUp("build");
  await buildAll();
}
