/** Own pages are files of this machine; which folder they lie in makes no difference here. */
const OWN_PAGE = "file:///";

/** A second slash turns a path into the name of a machine, also when it's written as a code. */
const NAMES_MACHINE = /^\/(?:[\\/]|%2f|%5c)/i;

/** Windows takes the name after four slashes for a machine, other systems for a folder. */
const FOUR_SLASHES = /^\s*(?:f\s*i\s*l\s*e\s*:)?\s*(?:[\\/]\s*){4}/i;

/**
 * Whether an address is a file of another machine. Windows would send that machine the user's login, so
 * no picture may be loaded from there. Addresses such as "file:///x/..//host/a.png" only show it once
 * they are resolved.
 */
export function leadsToOtherMachine(address: string): boolean {
  if (!URL.canParse(address, OWN_PAGE)) return false;
  const { protocol, host, pathname } = new URL(address, OWN_PAGE);
  if (protocol !== "file:") return false;
  return host !== "" || NAMES_MACHINE.test(pathname) || FOUR_SLASHES.test(address);
}
