/** Checks the user data folder. No page can start without it, so the user gets an explanation. */
import { randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import { app, dialog } from "electron";
import { mainLang } from "./language";
import { isLinux } from "./platform";

/** With less room the browser still starts, but resets its storage, and with it all saved accounts. */
const NEEDED_ROOM = 1024 * 1024;

/** Returns the error that prevents writing to the folder, such as a full disk, or null. */
export function findFolderTrouble(folder: string): NodeJS.ErrnoException | null {
  const trial = join(folder, `trial-${process.pid}`);
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    // Random, since some file systems need no room for zeros.
    writeFileSync(trial, randomBytes(NEEDED_ROOM));
    return null;
  } catch (error) {
    return error as NodeJS.ErrnoException;
  } finally {
    try {
      rmSync(trial, { force: true });
    } catch {
      // Without write access there is no test file to remove.
    }
  }
}

/** Reads the texts from the language files, since no page has sent them yet. */
function loadSystemLanguage(): void {
  const locale = app.getLocale().toLowerCase();
  const isChinese = locale.startsWith("zh");
  if (isChinese && locale !== "zh-tw" && locale !== "zh-hk") return;
  const folder = join(dirname(app.getAppPath()), "lang");
  for (const name of [isChinese ? "zh-tw" : locale.slice(0, 2), "en"]) {
    try {
      mainLang.change(name, JSON.parse(readFileSync(join(folder, `${name}.json`), "utf8")));
      return;
    } catch {
      // No language file for this locale.
    }
  }
}

/** Shows the error in a message box, then ends the program. */
export async function explainFolderTrouble(error: NodeJS.ErrnoException): Promise<void> {
  const folder = app.getPath("userData");
  console.error(`The program can't write to its folder "${folder}".`, error);
  try {
    // The message box is a page as well, so it needs a temporary data folder.
    const places = [process.env.XDG_RUNTIME_DIR, app.getPath("temp"), isLinux && "/dev/shm"];
    const place = places.find((path) => path && !findFolderTrouble(path));
    if (!place) return app.exit(1);
    const shelter = mkdtempSync(join(place, "tavrix-"));
    app.setPath("userData", shelter);
    process.on("exit", () => rmSync(shelter, { recursive: true, force: true }));
    await app.whenReady();
    loadSystemLanguage();
    const isFull = error.code === "ENOSPC" || error.code === "EDQUOT";
    await dialog.showMessageBox({
      type: "error",
      message: isFull
        ? mainLang.string("error.ENOSPC", "磁盘空间不足，请清理后重试。")
        : mainLang.string("error.USER_DATA_PATH_DENY", "暂时无法使用用户目录，请重试。"),
      detail: folder,
      buttons: [mainLang.string("common.close", "关闭")],
    });
  } catch (failure) {
    console.error("The error message could not be shown.", failure);
  }
  app.exit(1);
}
