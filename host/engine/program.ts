/** Finds the browser and defines its command line and preferences. */
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { findProgram } from "@host/find-program";

const programs = ["chromium", "chromium-browser", "google-chrome-stable", "google-chrome"];

/** Returns the browser named in `TAVRIX_BROWSER`, else the first one in the search path. */
export function findBrowser(): string {
  const chosen = process.env.TAVRIX_BROWSER;
  if (chosen) return chosen;
  const found = programs.map(findProgram).find((program) => program !== null);
  if (!found) throw new Error("Tavrix needs Chromium. Install it, or name it in TAVRIX_BROWSER.");
  return found;
}

const switches = [
  "--remote-debugging-pipe",
  // Hides the warning about unsupported command-line flags.
  "--test-type",
  "--ozone-platform=x11",
  "--allow-file-access-from-files",
  "--autoplay-policy=no-user-gesture-required",
  "--disable-popup-blocking",
  // Lets two clients on a machine without a network connect to each other.
  "--allow-loopback-in-peer-connection",
  "--disable-background-networking",
  "--disable-component-update",
  "--disable-sync",
  "--disable-default-apps",
  "--disable-search-engine-choice-screen",
  "--disable-features=Translate,MediaRouter,GlobalMediaControls",
  "--no-first-run",
  "--no-default-browser-check",
  "--hide-crash-restore-bubble",
  "--disable-session-crashed-bubble",
  // Prevents a prompt to unlock the keyring. Passwords are stored by the application itself.
  "--password-store=basic",
  // Hidden windows need their timers for calls, notifications and messages.
  "--disable-background-timer-throttling",
  "--disable-renderer-backgrounding",
  "--disable-backgrounding-occluded-windows",
];

/** Adds a switch that the application needs. */
export function appendSwitch(name: string, value?: string): void {
  switches.push(value ? `--${name}=${value}` : `--${name}`);
}

export function browserArguments(profile: string, name: string, url: string): string[] {
  const port = process.env.TAVRIX_DEVTOOLS_PORT;
  return [
    ...switches,
    `--user-data-dir=${profile}`,
    `--class=${name}`,
    ...(port ? [`--remote-debugging-port=${port}`] : []),
    // The browser's sandbox doesn't work for root.
    ...(process.getuid?.() === 0 ? ["--no-sandbox"] : []),
    `--app=${url}`,
  ];
}

const preferences = {
  browser: { custom_chrome_frame: false, has_seen_welcome_page: true },
  credentials_enable_service: false,
  credentials_enable_autosignin: false,
  profile: {
    exit_type: "Normal",
    exited_cleanly: true,
    password_manager_enabled: false,
    // Web pages embedded in ours keep their logins: third-party cookies are allowed, and those
    // without a SameSite attribute are sent, too. `cross-site-cookies.ts` limits this.
    cookie_controls_mode: 0,
    default_content_setting_values: { legacy_cookie_access: 1 },
    // Only our own pages may show notifications. Web pages inside them could imitate ours.
    content_settings: { exceptions: { notifications: { "file:///*,*": { setting: 1 } } } },
  },
  // Pages could ask to handle links such as "mailto:".
  custom_handlers: { enabled: false },
  autofill: { profile_enabled: false, credit_card_enabled: false },
  translate: { enabled: false },
  session: { restore_on_startup: 5 },
  // As in Electron, the user chooses where to save a download.
  download: { prompt_for_download: true },
  // The list of downloads would open over the window.
  download_bubble: { partial_view_enabled: false },
};

type Tree = { [key: string]: unknown };
const isTree = (value: unknown): value is Tree =>
  typeof value === "object" && value !== null && !Array.isArray(value);

function merge(into: Tree, from: Tree): Tree {
  const merged = { ...into };
  for (const [key, value] of Object.entries(from)) {
    const old = merged[key];
    merged[key] = isTree(value) ? merge(isTree(old) ? old : {}, value) : value;
  }
  return merged;
}

/**
 * Writes preferences that turn off the browser's own prompts, such as restoring pages or saving
 * passwords.
 */
export function writePreferences(profile: string): void {
  const folder = join(profile, "Default");
  const file = join(folder, "Preferences");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  let kept: unknown = {};
  try {
    if (existsSync(file)) kept = JSON.parse(readFileSync(file, "utf8"));
  } catch {
    // The browser resets an unreadable file, too.
  }
  const unfinished = `${file}.new`;
  try {
    writeFileSync(unfinished, JSON.stringify(merge(isTree(kept) ? kept : {}, preferences)));
    renameSync(unfinished, file);
  } catch (error) {
    // For example on a full disk. The browser then uses its existing preferences.
    console.warn("The browser's settings could not be written.", error);
    rmSync(unfinished, { force: true });
  }
}
