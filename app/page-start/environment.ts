/** What a page knows of itself: the parameters of its address. */
export type PageEnvironment = Record<string, string | undefined>;

declare global {
  interface Window {
    pageEnvironment: PageEnvironment;
  }
  /** Filled before any other script of the page runs: ENTRY, WIN_NAME, PARENT_WIN_NAME and others. */
  var pageEnvironment: PageEnvironment;
}

/** They say where scripts come from, so an address alone cannot set them. */
const developmentSwitches = ["HOT", "HOT_SERVER", "HTTPS"];

/**
 * Reads a page's environment from its query. Development switches count as far as the program was
 * started with them: else a crafted address could load a foreign script.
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
  // It names the script to load: a way out of the folder would run any file of the disk.
  if (!/^[\w-]+$/.test(environment.ENTRY ?? "")) environment.ENTRY = "main";
  return environment;
}

/** Where the development server has the scripts, or nothing when they lie beside the page. */
export function getDevelopmentServer({
  HOT = "",
  HOT_SERVER,
  HTTPS,
}: PageEnvironment): string | null {
  if (!HOT) return null;
  const server = HOT.length > 5 ? HOT : `${HTTPS ? "https" : "http"}://localhost:3000`;
  return HOT_SERVER || server;
}
