import { spawnSync } from "node:child_process";

/** "zh_CN.UTF-8" → "zh-CN" */
export function readSystemLocale(environment: NodeJS.ProcessEnv): string {
  const { LC_ALL, LC_MESSAGES, LANG } = environment;
  const [name = ""] = (LC_ALL || LC_MESSAGES || LANG || "").split(/[.@]/);
  return ["", "C", "POSIX"].includes(name) ? "en-US" : name.replace("_", "-");
}

/** Languages for which the browser distinguishes regions. */
const REGIONAL = ["en", "es", "pt", "zh"];

/** "ja-JP" → "ja" */
export function nameBrowserLocale(systemLocale: string): string {
  const [language = ""] = systemLocale.split("-");
  return REGIONAL.includes(language) ? systemLocale : language;
}

/**
 * For programs that read file names in the locale's encoding: in another one than UTF-8 the browser
 * crashes when a file with a Chinese name is pasted. Their texts stay in the system's language.
 */
export function readProgramEnvironment(): NodeJS.ProcessEnv {
  const { stdout } = spawnSync("locale", ["charmap"], { encoding: "utf8" });
  if (!stdout || stdout.trim() === "UTF-8") return process.env;
  const LANGUAGE = process.env.LANGUAGE || readSystemLocale(process.env).replace("-", "_");
  return { ...process.env, LC_ALL: "C.UTF-8", LANGUAGE };
}
