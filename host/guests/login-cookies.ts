/**
 * Keeps the logins of embedded pages. To the browser they are frames of another site, in which
 * cookies with the attribute SameSite aren't stored. Those are stored here, without the attribute.
 */
import type { EngineSession } from "@host/engine/connection";
import { engine } from "@host/engine/engine";
import type { EngineCookie } from "@host/engine/protocol";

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

/** Returns a function that resolves when the cookies of all responses so far have been stored. */
export function keepLoginCookies(frame: EngineSession): () => Promise<unknown> {
  let stored: Promise<unknown> = Promise.resolve();
  frame.on("Network.responseReceivedExtraInfo", ({ blockedCookies }) => {
    const cookies = blockedCookies.flatMap(({ cookie, blockedReasons }) =>
      cookie && isOnlySameSite(blockedReasons) ? describeCookie(cookie) : [],
    );
    if (cookies.length === 0) return;
    const storing = engine.browser
      .send("Storage.setCookies", { cookies })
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
