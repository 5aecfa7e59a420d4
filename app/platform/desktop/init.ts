import type { Config } from "@/config";
import type { Lang } from "@/core/lang";
import { buildIn } from "./build-in";
import { followLanguage } from "./language";
import { removeOldDrafts } from "./whole-file";

export interface PlatformOptions {
  readonly config?: Config;
  readonly lang?: Lang;
}

/** Starts what a main window needs of the desktop. Child windows never call it. */
export function init(_options: PlatformOptions = {}): void {
  followLanguage();
  removeOldDrafts().catch(console.warn);
  console.collapse("Build-in Path", "greenBg", buildIn.buildInPath, "greenPale");
  console.groupEnd();
}
