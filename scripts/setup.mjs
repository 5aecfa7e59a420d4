/**
 * Brings a fresh machine to the point where the other scripts can run. There are no packages yet,
 * so this module uses only what Node.js has. What is there already costs a few milliseconds.
 */
import { spawnSync } from "node:child_process";
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { withLock } from "./lock.mjs";

export const root = join(import.meta.dirname, "..");
const stamp = join(root, "node_modules", ".installed");

/** What the scripts call, with the Debian package that brings it. */
const programs = [
  { name: "chromium", package: "chromium", why: "the browser that draws the windows" },
  { name: "Xvfb", package: "xvfb", why: "a display for tests and for machines without one" },
  { name: "openbox", package: "openbox", why: "a small window manager for that display" },
  { name: "dbus-daemon", package: "dbus", why: "a session bus for notifications and the tray" },
  { name: "xrandr", package: "x11-xserver-utils", why: "tests with two displays" },
  { name: "certutil", package: "libnss3-tools", why: "tests over https" },
  { name: "fc-list", package: "fontconfig", why: "finding fonts" },
];

export function findProgram(name) {
  const folders = (process.env.PATH ?? "").split(delimiter);
  return folders.map((folder) => join(folder, name)).find((path) => existsSync(path)) ?? null;
}

function hasFontFor(language) {
  const list = spawnSync("fc-list", [`:lang=${language}`, "family"], { encoding: "utf8" });
  return list.status === 0 && list.stdout.trim() !== "";
}

function missingSystemPackages() {
  const missing = programs.filter(({ name }) => !findProgram(name));
  const canTellFonts = Boolean(findProgram("fc-list"));
  if (!canTellFonts || !hasFontFor("zh-cn") || !hasFontFor("ja")) {
    missing.push({ package: "fonts-noto-cjk", why: "Chinese and Japanese text" });
  }
  return missing;
}

function run(command, args, options = {}) {
  const result = spawnSync(command, args, { stdio: "inherit", cwd: root, ...options });
  if (result.status !== 0) {
    throw new Error(
      `${command} ${args.slice(0, 2).join(" ")} failed (${result.status ?? result.signal})`,
    );
  }
}

function installSystemPackages(missing) {
  const names = missing.map((item) => item.package);
  if (process.getuid?.() !== 0 || !findProgram("apt-get")) {
    const lines = missing.map((item) => `  ${item.package.padEnd(20)} ${item.why}`);
    console.error(
      `These are missing on this machine:\n${lines.join("\n")}\n` +
        `On Debian or Ubuntu install them with:\n  sudo apt-get install ${names.join(" ")}`,
    );
    process.exit(1);
  }
  console.log(`Installing ${names.join(", ")} …`);
  const env = { ...process.env, DEBIAN_FRONTEND: "noninteractive" };
  const quiet = ["-o", "Dpkg::Use-Pty=0", "-qq"];
  run("apt-get", [...quiet, "update"], { env });
  run("apt-get", [...quiet, "install", "-y", "--no-install-recommends", ...names], {
    env,
    stdio: ["ignore", "ignore", "inherit"],
  });
}

function lockFileDigest() {
  return createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
}

function packagesAreInstalled(digest) {
  return existsSync(stamp) && readFileSync(stamp, "utf8") === digest;
}

async function installPackages() {
  const digest = lockFileDigest();
  if (packagesAreInstalled(digest)) return;
  mkdirSync(join(root, ".cache"), { recursive: true });
  await withLock(join(root, ".cache", "install.lock"), () => {
    if (packagesAreInstalled(digest)) return;
    console.log("Installing packages …");
    run("npm", ["ci", "--no-fund", "--no-audit", "--loglevel=error"]);
    writeFileSync(stamp, digest);
  });
}

/** Installs what is missing; says what to install, and stops, where it may not do so itself. */
export async function setUp() {
  const missing = missingSystemPackages();
  if (missing.length > 0) installSystemPackages(missing);
  await installPackages();
}
