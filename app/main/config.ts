/** The main process's copy of the configuration, and settings that only it uses. */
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
 * Mostly empty until the first main window sends its configuration, so code that reads it needs
 * defaults.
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

/** Address of the community forum. The menu item is hidden while it is empty. */
export const communityAddress: string = "";

/** Prefix of the id by which Windows groups taskbar buttons. */
export const applicationIdPrefix = "com.tavrix";
