/** Server addresses as people type or paste them. */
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
 * What the login gets for a typed address; throws for a text that is none. A path of several segments
 * comes from a page of the server, copied out of a browser: only its host counts then.
 */
export function normalizeAddress(typed: string): string {
  const text = typed.trim();
  const [, written = "", afterScheme = text] = WITH_SCHEME.exec(text) ?? [];
  const scheme = written.toLowerCase();
  if (!["", "http", "https"].includes(scheme)) throw new CodedError(Codes.INVALID_URL);
  const prefix = scheme && `${scheme}://`;
  const rest = afterScheme.replace(/\/$/, "");
  const { hostname, pathname } = parse(`${prefix || "http://"}${rest}`);
  return prefix + (pathname.split("/").length > 2 ? hostname : rest);
}

/** While somebody is typing, most texts lead nowhere yet. */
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
