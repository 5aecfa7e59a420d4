/**
 * Keeps the logins of embedded pages. To the browser they are frames of another site, in which
 * cookies with the attribute SameSite aren't stored. Those are stored here, without the attribute.
 * Sessions of their own get copies, see `session-cookies.ts`.
 */
import type { EngineSession } from "@host/engine/connection";
import { engine } from "@host/engine/engine";
import type { EngineCookie } from "@host/engine/protocol";
import { expectCopy } from "./session-cookies";

function describeCookie(cookie: EngineCookie) {
  const { name, value, domain, path, secure, httpOnly, expires } = cookie;
  const host = domain.replace(/^\./, "");
  return {
    name,
    value,
    path,
    secure,
    httpOnly,
    url: `http${secure ? "s" : ""}://${host}${path}`,
    // Without a domain, a cookie is only sent to the host that has set it.
    ...(domain.startsWith(".") && { domain }),
    ...(expires > 0 && { expires }),
  };
}

const isOnlySameSite = (reasons: string[]): boolean =>
  reasons.every((reason) => /^(?:Schemeful)?SameSite(?:Lax|Strict)$/.test(reason));

async function copyCookies(texts: ReadonlySet<string>, prefix: string): Promise<void> {
  const { cookies } = await engine.browser.send("Storage.getCookies");
  const copies = cookies
    .filter(({ name, value }) => texts.has(`${name}=${value}`))
    .map((cookie) => ({
      ...describeCookie(cookie),
      name: prefix + cookie.name,
      httpOnly: true,
      ...(cookie.sameSite === "None" && { sameSite: "None" }),
    }));
  // After a logout, the copy mustn't return with the next login of another session.
  const names = Array.from(texts, (text) => prefix + text.split("=", 1));
  const hasOriginal = ({ name, domain, path }: EngineCookie) =>
    cookies.some((one) => prefix + one.name === name && one.domain === domain && one.path === path);
  const ended = cookies
    .filter((cookie) => names.includes(cookie.name) && !hasOriginal(cookie))
    .map((copy) => ({ ...describeCookie(copy), expires: 1 }));
  await engine.browser.send("Storage.setCookies", { cookies: [...copies, ...ended] });
}

/**
 * Returns a function that resolves when the cookies of all responses so far have been stored.
 *
 * @param prefix is that of the session's copies, or null for the default session
 */
export function keepLoginCookies(
  frame: EngineSession,
  prefix: string | null,
): () => Promise<unknown> {
  let stored: Promise<unknown> = Promise.resolve();
  frame.on("Network.responseReceivedExtraInfo", ({ blockedCookies, headers }) => {
    const lines = Object.entries(headers).find(([name]) => /^set-cookie$/i.test(name))?.[1];
    if (!lines) return;
    const texts = new Set(lines.split("\n").map((line) => line.replace(/;.*/, "").trim()));
    if (prefix !== null) for (const text of texts) expectCopy(prefix + text);
    const cookies = blockedCookies.flatMap(({ cookie, blockedReasons }) =>
      cookie && isOnlySameSite(blockedReasons) ? describeCookie(cookie) : [],
    );
    const storing = engine.browser
      .send("Storage.setCookies", { cookies })
      .then(() => (prefix === null ? undefined : copyCookies(texts, prefix)))
      .catch((error) => console.warn("An embedded page may lose its login:", error));
    stored = Promise.all([stored, storing]);
  });
  return () => stored;
}

/** The same for cookies that scripts set. Runs in the embedded page. */
export function acceptScriptCookies(): void {
  const cookie = Object.getOwnPropertyDescriptor(Document.prototype, "cookie");
  if (!cookie?.set) return;
  const { set } = cookie;
  Object.defineProperty(Document.prototype, "cookie", {
    ...cookie,
    set(this: Document, text: unknown) {
      set.call(this, String(text).replace(/;\s*samesite=(?:lax|strict)/i, ""));
    },
  });
}
