/**
 * Keeps the user's logins out of requests that other sites send: these only carry cookies that say
 * SameSite=None. The browser can't tell, because it treats all cookies of embedded pages as if they
 * said so. Its WebSockets can't be paused, and carry all cookies.
 */
import type { EngineSession } from "@host/engine/connection";
import type { PausedRequest } from "@host/engine/protocol";
import { allContents } from "@host/page-contents";
import { session } from "@host/session";
import { WebContents } from "@host/web-contents";
import { otherHosts, writeHeaders } from "@host/web-request";
import { isFromSameSite } from "./same-site";

function mayCarryLogin(paused: PausedRequest): boolean {
  const { frameId } = paused;
  const pages = [...allContents.values()];
  const isOwnPage = pages.some((page) => page instanceof WebContents && page.targetId === frameId);
  const lists = pages.map((page) => page.listAround(frameId));
  return isOwnPage || isFromSameSite(paused, lists.find(({ length }) => length > 0) ?? []);
}

async function continueRequest(browser: EngineSession, paused: PausedRequest): Promise<unknown> {
  const { requestId, request } = paused;
  const { Cookie: sent, ...others } = request.headers;
  if (!sent || mayCarryLogin(paused)) return browser.send("Fetch.continueRequest", { requestId });
  // The browser has already left out the secure ones where they mustn't be sent.
  const url = request.url.replace(/^http:/, "https:");
  const known = await session.defaultSession.cookies.get({ url });
  const allowed = known.filter(({ sameSite }) => sameSite === "no_restriction");
  const texts = new Set(allowed.map(({ name, value }) => `${name}=${value}`));
  // Without this header, even an empty one, the browser would send all cookies.
  const Cookie = sent
    .split("; ")
    .filter((text) => texts.has(text))
    .join("; ");
  const headers = writeHeaders({ ...others, Cookie });
  return browser.send("Fetch.continueRequest", { requestId, headers });
}

/**
 * Pauses the requests in the browser's own session: those of pages miss requests of shared workers, and
 * end before the last requests of a page that is closed.
 */
export function limitCookies(browser: EngineSession): void {
  browser.on("Fetch.requestPaused", (paused) => {
    // The request can be cancelled in the meantime.
    continueRequest(browser, paused).catch(() => {});
  });
  browser
    .send("Fetch.enable", { patterns: otherHosts.map((urlPattern) => ({ urlPattern })) })
    .catch((error) => console.error("Other sites could use the user's logins:", error));
}
