/** Parses server addresses that users type or paste. */
import { isSameServer, ServerAddress } from "@/core/profile/server-address";
import { CodedError, Codes } from "@/utils/coded-error";

const WITH_SCHEME = /^([a-z][a-z\d+.-]*):\/\/(.*)$/is;

function parse(address: string): URL {
  try {
    return new URL(address);
  } catch (error) {
    throw new CodedError(Codes.INVALID_URL, { error });
  }
}

/**
 * Returns the server address for the login. Throws if the text is invalid. If the path has several
 * segments, the address was probably copied from a page in a browser, so only its host is used.
 */
export function normalizeAddress(typed: string): string {
  // Chinese and Japanese input methods write full-width colons, slashes and dots.
  const text = typed.normalize("NFKC").trim();
  const [, written = "", afterScheme = text] = WITH_SCHEME.exec(text) ?? [];
  const scheme = written.toLowerCase();
  if (!["", "http", "https"].includes(scheme)) throw new CodedError(Codes.INVALID_URL);
  const prefix = scheme && `${scheme}://`;
  const rest = afterScheme.replace(/\/$/, "");
  const { hostname, pathname } = parse(`${prefix || "http://"}${rest}`);
  return prefix + (pathname.split("/").length > 2 ? hostname : rest);
}

/** Returns null for invalid addresses, which are normal while the user is typing. */
function tryTo<Answer>(read: () => Answer): Answer | null {
  try {
    return read();
  } catch {
    return null;
  }
}

export const findHost = (typed: string): string | null =>
  tryTo(() => new ServerAddress(normalizeAddress(typed)).hostname);

export function leadsTo(typed: string, server: string): boolean {
  const address = tryTo(() => normalizeAddress(typed));
  return address !== null && isSameServer(address, server);
}
