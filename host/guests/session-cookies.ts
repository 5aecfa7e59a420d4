/**
 * Cookies of the sessions that only embedded pages use. The browser has one store for all pages, in which
 * the login of one session replaces that of another. So each session also keeps copies of its cookies
 * there, with longer names.
 */
import { createHash } from "node:crypto";

const COPY = /^tavrix-\w{8}-/;

/** Copies that may not be stored yet, although all sessions already send the originals. */
const expected = new Set<string>();

export function expectCopy(copy: string): void {
  expected.add(copy);
  // Long enough to store it on a slow computer, and for the requests that are waiting then.
  setTimeout(() => expected.delete(copy), 10_000).unref();
}

/** Returns how the names of a session's copies begin. */
export const findPrefix = (partition: string): string =>
  `tavrix-${createHash("sha256").update(partition).digest("hex").slice(0, 8)}-`;

/**
 * Returns the header "Cookie" without copies, and with a session's own cookies in place of those of
 * others. Without a session, all remain. Cookies without a copy were set by scripts.
 */
export function chooseCookies(header: string, prefix: string | null): string {
  const cookies = header.split("; ");
  const copies = cookies.filter((cookie) => COPY.test(cookie));
  const originals = cookies.filter((cookie) => !COPY.test(cookie));
  if (prefix === null) return originals.join("; ");
  const known = new Set([...copies, ...expected].map((copy) => copy.replace(COPY, "")));
  const chosen = originals.flatMap((cookie) => {
    if (!known.has(cookie) || expected.has(prefix + cookie)) return [cookie];
    const start = `${prefix}${cookie.split("=", 1)}=`;
    return copies.filter((copy) => copy.startsWith(start)).map((copy) => copy.slice(prefix.length));
  });
  return [...new Set(chosen)].join("; ");
}
