/** Base URL for relative addresses. Which local folder it names makes no difference. */
const OWN_PAGE = "file:///";

/**
 * A path that begins with two slashes is a network path on Windows, even if the second one is
 * escaped.
 */
const NAMES_MACHINE = /^\/(?:[\\/]|%2f|%5c)/i;

/** Windows reads "file:////host" as a network path, other systems as a local one. */
const FOUR_SLASHES = /^\s*(?:f\s*i\s*l\s*e\s*:\s*)?(?:[\\/]\s*){4}/i;

/**
 * Whether an address is a file on another computer. Loading it would send the user's Windows
 * credentials there. The address is resolved first, because "file:///x/..//host/a.png" becomes such
 * a path.
 */
export function leadsToOtherMachine(address: string): boolean {
  if (!URL.canParse(address, OWN_PAGE)) return false;
  const { protocol, host, pathname } = new URL(address, OWN_PAGE);
  if (protocol !== "file:") return false;
  return host !== "" || NAMES_MACHINE.test(pathname) || FOUR_SLASHES.test(address);
}
