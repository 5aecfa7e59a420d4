/** The query parameters of the page's address. */
export type PageEnvironment = Record<string, string | undefined>;

declare global {
  interface Window {
    pageEnvironment: PageEnvironment;
  }
  /** Set before any other script runs. Holds ENTRY, WIN_NAME, PARENT_WIN_NAME and others. */
  var pageEnvironment: PageEnvironment;
}

/** Parameters that decide where scripts are loaded from. */
const developmentSwitches = ["HOT", "HOT_SERVER", "HTTPS"];

/**
 * Reads the environment from the query. Development switches take their values from the process
 * environment instead: a crafted address could otherwise load a foreign script.
 */
export function readPageEnvironment(
  query: string,
  program: Readonly<Record<string, string>>,
  origin: string,
): PageEnvironment {
  const environment: PageEnvironment = Object.fromEntries(new URLSearchParams(query));
  for (const name of developmentSwitches) {
    if (name in environment) environment[name] = program[name] ?? "";
  }
  if (environment.HOT_SERVER === "_SELF") environment.HOT_SERVER = origin;
  // ENTRY becomes part of the script's path, so it must not contain "../".
  if (!/^[\w-]+$/.test(environment.ENTRY ?? "")) environment.ENTRY = "main";
  return environment;
}

/** Address of the development server, or null when the built scripts are used. */
export function getDevelopmentServer({
  HOT = "",
  HOT_SERVER,
  HTTPS,
}: PageEnvironment): string | null {
  if (!HOT) return null;
  const server = HOT.length > 5 ? HOT : `${HTTPS ? "https" : "http"}://localhost:3000`;
  return HOT_SERVER || server;
}
