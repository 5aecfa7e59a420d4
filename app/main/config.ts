/** What the main process knows of the configuration, and the values that only it needs. */
import {
  type ExtsConfig,
  type LangConfig,
  type MediaConfig,
  type SystemConfig,
  type UIConfig,
  updateConfig,
} from "@/config";
import { type Manifest, pkg } from "@/config/manifest";

interface MainConfig {
  readonly system: Partial<SystemConfig>;
  readonly media: Partial<MediaConfig>;
  readonly ui: Partial<UIConfig>;
  readonly pkg: Manifest;
  readonly exts: ExtsConfig;
  readonly lang: Partial<LangConfig>;
}

/**
 * Empty until the first main window hands over its page's configuration, so every reader has a
 * default of its own.
 */
export const mainConfig: MainConfig = {
  system: {},
  media: {},
  ui: {},
  pkg: { ...pkg },
  exts: {},
  lang: {},
};
if (pkg.configurations) updateConfig(pkg.configurations, mainConfig);

/** Address of the product's community forum; without one its menu item is absent. */
export const communityAddress: string = "";

/** What stands before the product's name in the id that Windows groups taskbar entries by. */
export const applicationIdPrefix = "com.tavrix";
