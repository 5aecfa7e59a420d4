/**
 * Installs everything that the other scripts need. This module runs before any package is installed,
 * so it only uses modules of Node.js.
 */
import { spawnSync } from "node:child_process";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { withLock } from "./lock.mjs";

// Debian 12 installs version 18, in which the next lines already fail.
if (process.versions.node.localeCompare("20.19", "en", { numeric: true }) < 0) {
  console.error(`Tavrix needs Node.js 20.19 or newer. This is ${process.version}.`);
  process.exit(1);
}

export const root = join(import.meta.dirname, "..");
/** Exists if Debian packages couldn't be installed, for example without a network. */
const failure = join(root, ".cache", "packages-failed");

export function findProgram(name) {
  const folders = (process.env.PATH ?? "").split(delimiter);
  return folders.map((folder) => join(folder, name)).find((path) => existsSync(path)) ?? null;
}

/** Returns the same browser as `host/engine/program.ts`. */
export function findBrowser() {
  const names = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"];
  return process.env.TAVRIX_BROWSER || names.map(findProgram).find((path) => path !== null);
}

function hasFont(pattern) {
  const list = spawnSync("fc-list", [pattern, "family"], { encoding: "utf8" });
  return list.status === 0 && list.stdout.trim() !== "";
}

const program = (name) => () => findProgram(name) !== null;

/** Describes the service that shows a desktop's own dialogs. */
const portal = "/usr/share/dbus-1/services/org.freedesktop.portal.Desktop.service";

const everywhere = ["start", "test"];
const withoutDisplay = process.env.DISPLAY ? ["test"] : everywhere;

/** Debian packages that the commands need, and how to check whether they are installed. */
const systemPackages = [
  {
    name: "chromium",
    why: "the browser that draws the windows (TAVRIX_BROWSER names another)",
    for: everywhere,
    isThere: () => Boolean(findBrowser()),
  },
  {
    name: "xvfb",
    why: "a display for tests and for machines without one",
    for: withoutDisplay,
    isThere: program("Xvfb"),
  },
  {
    name: "openbox",
    why: "a small window manager for that display",
    for: withoutDisplay,
    isThere: program("openbox"),
  },
  {
    name: "fontconfig",
    why: "finding fonts",
    for: everywhere,
    isThere: program("fc-list"),
  },
  {
    name: "fonts-noto-cjk",
    why: "Chinese and Japanese text",
    for: everywhere,
    isThere: () => hasFont(":lang=zh-cn") && hasFont(":lang=ja"),
  },
  {
    name: "fonts-noto-color-emoji",
    why: "emoji in names",
    for: everywhere,
    isThere: () => hasFont(":lang=und-zsye"),
  },
  {
    name: "zenity",
    why: "choosing files in a dialog like those of other programs",
    for: ["start"],
    isThere: () =>
      findProgram("zenity") !== null ||
      findProgram("kdialog") !== null ||
      (Boolean(process.env.DBUS_SESSION_BUS_ADDRESS) && existsSync(portal)),
    isOptional: true,
  },
  {
    name: "fonts-inter",
    why: "texts as wide as the tests expect",
    for: ["test"],
    isThere: () => hasFont("Inter"),
  },
  {
    name: "dbus",
    why: "a session bus for tests of the tray",
    for: ["test"],
    isThere: program("dbus-daemon"),
  },
  {
    name: "xdotool",
    why: "a pointer and keys for tests",
    for: ["test"],
    isThere: program("xdotool"),
  },
  {
    name: "x11-xserver-utils",
    why: "tests with two displays",
    for: ["test"],
    isThere: program("xrandr"),
  },
  {
    name: "libnss3-tools",
    why: "tests over https",
    for: ["test"],
    isThere: program("certutil"),
  },
  { name: "openssl", why: "tests over https", for: ["test"], isThere: program("openssl") },
];

function withInstallLock(work) {
  mkdirSync(join(root, ".cache"), { recursive: true });
  return withLock(join(root, ".cache", "install.lock"), work);
}

function run(command, args, options = {}) {
  const result = spawnSync(command, args, { stdio: "inherit", cwd: root, ...options });
  if (result.status !== 0) {
    throw new Error(
      `${command} ${args.slice(0, 2).join(" ")} failed (${result.status ?? result.signal})`,
    );
  }
}

const areOptional = (packages) => packages.every(({ isOptional }) => isOptional);

const findMissing = (purpose) =>
  systemPackages.filter((item) => item.for.includes(purpose) && !item.isThere());

/** Lists the packages and stops, unless it works without them. */
function askFor(missing) {
  const lines = missing.map(({ name, why }) => `  ${name.padEnd(24)} ${why}`);
  console.error(
    `These are missing on this machine:\n${lines.join("\n")}\n` +
      "On Debian or Ubuntu install them with:\n" +
      `  sudo apt-get install ${missing.map(({ name }) => name).join(" ")}`,
  );
  if (!areOptional(missing)) process.exit(1);
}

async function installSystemPackages(purpose) {
  const needed = findMissing(purpose);
  if (needed.length === 0) return;
  const isInVain = existsSync(failure) && areOptional(needed);
  if (isInVain || process.getuid?.() !== 0 || !findProgram("apt-get")) {
    askFor(needed);
    return;
  }
  await withInstallLock(() => {
    const missing = findMissing(purpose);
    if (missing.length === 0) return;
    const names = missing.map(({ name }) => name);
    console.log(`Installing ${names.join(", ")} …`);
    const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
    const quiet = ["-o", "Dpkg::Use-Pty=0", "-o", "DPkg::Lock::Timeout=300", "-qq"];
    try {
      run("apt-get", [...quiet, "update"], { env });
      run("apt-get", [...quiet, "install", "-y", "--no-install-recommends", ...names], {
        env,
        stdio: ["ignore", "ignore", "inherit"],
      });
    } catch (error) {
      console.error(error.message);
      writeFileSync(failure, "");
      askFor(missing);
    }
  });
}

/** Also true if npm was called directly, so that a later start needs no network. */
function packagesAreInstalled() {
  const installed = join(root, "node_modules", ".package-lock.json");
  if (!existsSync(installed)) return false;
  const [wanted, present] = [join(root, "package-lock.json"), installed].map(
    (file) => JSON.parse(readFileSync(file, "utf8")).packages,
  );
  // Optional packages may be meant for other systems.
  return Object.entries(wanted).every(
    ([path, { version, optional }]) => optional || present[path]?.version === version,
  );
}

async function installPackages() {
  if (packagesAreInstalled()) return;
  await withInstallLock(() => {
    if (packagesAreInstalled()) return;
    console.log("Installing packages …");
    run("npm", ["ci", "--no-fund", "--no-audit", "--loglevel=error"]);
  });
}

/**
 * Installs missing packages. Without the permission to install them, it lists them and stops.
 * @param {"build" | "start" | "test"} purpose building only needs packages of npm
 */
export async function setUp(purpose) {
  await installSystemPackages(purpose);
  await installPackages();
}
