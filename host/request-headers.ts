/**
 * Decides with which headers the browser sends the requests of all pages. They are paused in the
 * browser's own session: those of pages miss requests of shared workers, and end before the last
 * requests of a page that is closed.
 */
import type { EngineSession } from "./engine/connection";
import type { PausedRequest } from "./engine/protocol";
import { omitLogins } from "./guests/cross-site-cookies";
import { Guest } from "./guests/guest";
import { chooseCookies } from "./guests/session-cookies";
import { allContents } from "./page-contents";
import { WebContents } from "./web-contents";
import { otherHosts, webRequest, writeHeaders } from "./web-request";

/** By the id of the frame. Also used for closed pages, which still send what they save at the end. */
const cookiePrefixes = new Map<string, string | null>();

async function continueRequest(
  browser: EngineSession,
  paused: PausedRequest,
  sites: Promise<typeof import("./guests/same-site")>,
): Promise<unknown> {
  const { requestId, request, frameId } = paused;
  const pages = [...allContents.values()];
  const window = pages
    .filter((page) => page instanceof WebContents)
    .find((page) => page.isMainFrame(frameId));
  const page = window ?? pages.find((other) => other.frameList.listAround(frameId).length > 0);
  // For cookies, the application's own pages are another site, as in Electron.
  const around = window ? [window.getURL()] : (page?.frameList.listAround(frameId) ?? []);
  const { Cookie: cookies } = request.headers;
  const isOwn = cookies === undefined || (await sites).isFromSameSite(paused, around);
  const allowed = isOwn ? (cookies ?? "") : await omitLogins(request);
  if (page instanceof Guest) cookiePrefixes.set(frameId, page.cookiePrefix);
  const prefix = cookiePrefixes.get(frameId) ?? null;
  // Another session may just have received these cookies. That is reported before this command ends.
  if (prefix && allowed) await browser.send("Browser.getVersion");
  const Cookie = chooseCookies(allowed, prefix);
  // Without this header, even an empty one, the browser would send all cookies.
  const limited = isOwn && Cookie === (cookies ?? "") ? null : { ...request.headers, Cookie };
  const rules = page instanceof Guest ? page.webRequest : webRequest;
  const wanted = limited ?? { ...request.headers };
  const answer = page
    ? await rules.changeRequest(page, window?.mainFrame ?? null, paused, wanted)
    : {};
  if (answer.cancel)
    return browser.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
  const headers = answer.requestHeaders ?? limited;
  return browser.send("Fetch.continueRequest", {
    requestId,
    ...(headers && { headers: writeHeaders(headers) }),
  });
}

export function followRequests(browser: EngineSession): void {
  // Loaded while the browser starts, because its list of domains would delay that start.
  const sites = import("./guests/same-site");
  browser.on("Fetch.requestPaused", (paused) => {
    const { requestId } = paused;
    continueRequest(browser, paused, sites)
      // Otherwise the page would wait for ever.
      .catch(() => browser.send("Fetch.failRequest", { requestId, errorReason: "Failed" }))
      // The request was cancelled in the meantime.
      .catch(() => {});
  });
  browser
    .send("Fetch.enable", { patterns: otherHosts.map((urlPattern) => ({ urlPattern })) })
    .catch((error) => console.error("Other sites could use the user's logins:", error));
}
