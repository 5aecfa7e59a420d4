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
