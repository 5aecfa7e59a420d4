/**
 * Keeps the user's logins out of requests that other sites send: these only carry cookies that say
 * SameSite=None. The browser can't tell, because it treats all cookies of embedded pages as if they
 * said so. Its WebSockets can't be paused, and carry all cookies.
 */
import type { EngineRequest } from "@host/engine/protocol";
import { session } from "@host/session";

/** Returns the header "Cookie" for a request that another site sends. */
export async function omitLogins({ url, headers }: EngineRequest): Promise<string> {
  if (!headers.Cookie) return "";
  const known = await session.defaultSession.cookies.get({
    // The browser has already left out the secure ones where they mustn't be sent.
    url: url.replace(/^http:/, "https:"),
  });
  const allowed = known.filter(({ sameSite }) => sameSite === "no_restriction");
  const texts = new Set(allowed.map(({ name, value }) => `${name}=${value}`));
  return headers.Cookie.split("; ")
    .filter((text) => texts.has(text))
    .join("; ");
}
