/*
 * Starts sound and the window's `ui` services if a config is given, then language following and
 * the removal of old drafts in either case. `init` doesn't wait for the asynchronous steps; their
 * rejections are logged and don't reach the caller.
 */
import type { Config } from "@/config";
import { sound } from "@/platform/common/sound";
import { buildIn } from "./build-in";
import { followLanguage } from "./language";
import { ui } from "./ui";
import { removeOldDrafts } from "./whole-file";

export interface PlatformOptions {
  readonly config?: Config;
}

/** Starts the desktop services of a main window. Not for child windows. */
export function init({ config }: PlatformOptions = {}): void {
  if (config) {
    sound.init(config.media["sound.path"]);
    ui.init(config).catch((error) =>
      console.error("The services of the window could not be started.", error),
    );
  }
  followLanguage();
  removeOldDrafts().catch(console.warn);
  console.collapse("Build-in Path", "greenBg", buildIn.buildInPath, "greenPale");
  console.groupEnd();
}
