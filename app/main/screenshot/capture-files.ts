/** Temporary files for pictures of the displays. */
import { mkdirSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Display } from "electron";
import { mainConfig } from "@/main/config";
import { files } from "@/main/files";
import { captureDisplay, listCapturableDisplays } from "./mac-capture";

export class CaptureFiles {
  readonly folder = join(tmpdir(), `${mainConfig.pkg.name || "tavrix"}_screenshots`);
  #hasFiles = false;

  /** Only readable by the user, because the files show the screen. */
  prepare(): void {
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    this.#empty();
  }

  /**
   * Captures the display at this index and returns a data URL, or null if the tool doesn't list it.
   */
  async capture(display: Display, index: number): Promise<string | null> {
    const found = (await listCapturableDisplays())[index];
    if (!found) return null;
    const path = join(this.folder, `${Date.now()}-${display.id}-${index}.png`);
    this.#hasFiles = true;
    mkdirSync(this.folder, { recursive: true, mode: 0o700 });
    await captureDisplay(found, path);
    console.log(`>> SCREENSHOT: Taked screenshot and saved to ${path}`);
    // A file URL would taint the overlay's canvas, which then couldn't export the selection.
    return `data:image/png;base64,${await readFile(path, "base64")}`;
  }

  clear(): void {
    if (!this.#hasFiles) return;
    this.#hasFiles = false;
    this.#empty();
  }

  #empty() {
    try {
      files.emptyDirSync(this.folder);
      console.log(`>> SCREENSHOT: Clear temp path ${this.folder}`);
    } catch (error) {
      console.error(`>> SCREENSHOT: Clear temp path ${this.folder} error`, error);
    }
  }
}
