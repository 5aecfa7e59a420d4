/** The `shell` module: opens addresses and files with the user's default programs. */
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { dirname, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import type * as Electron from "electron";
import { openSessionBus, type Service } from "./bus/session-bus";
import { findProgram } from "./find-program";

const fileManager: Service = {
  name: "org.freedesktop.FileManager1",
  path: "/org/freedesktop/FileManager1",
  interface: "org.freedesktop.FileManager1",
};

/** On some desktops `xdg-open` keeps running as long as the opened program. */
const patience = 3000;

/** Returns whether a program was started successfully. */
async function open(target: string): Promise<boolean> {
  const opener = findProgram("xdg-open") ?? findProgram("gio");
  if (!opener) return false;
  const args = opener.endsWith("gio") ? ["open", target] : [target];
  const child = spawn(opener, args, { stdio: "ignore", detached: true });
  child.unref();
  return new Promise((settle) => {
    const timer = setTimeout(settle, patience, true);
    const finish = (isOpen: boolean) => {
      clearTimeout(timer);
      settle(isOpen);
    };
    child.on("error", () => finish(false));
    child.on("exit", (status) => finish(status === 0));
  });
}

async function showItemInFolder(path: string): Promise<void> {
  const item = resolve(path);
  const bus = await openSessionBus();
  if (bus && (await bus.offers(fileManager))) {
    await bus.call(fileManager, "ShowItems", "ass", [pathToFileURL(item).href], "");
    return;
  }
  if (!(await open(dirname(item)))) throw new Error("No program shows folders.");
}

export const shell = {
  openExternal: async (url: string): Promise<void> => {
    // Normalised, so that the address can't be mistaken for an option.
    const { href } = new URL(url);
    if (!(await open(href)))
      throw new Error(`No program opens ${new URL(url).protocol} addresses.`);
  },
  /** Returns an error message, or an empty text on success. */
  openPath: async (path: string): Promise<string> => {
    const file = resolve(path);
    if (!existsSync(file)) return `There is no "${file}".`;
    return (await open(file)) ? "" : `No program opens "${file}".`;
  },
  showItemInFolder: (path: string): void => {
    showItemInFolder(path).catch((error) => console.error(`Showing ${path}:`, error));
  },
} satisfies Pick<Electron.Shell, "openExternal" | "openPath" | "showItemInFolder">;
