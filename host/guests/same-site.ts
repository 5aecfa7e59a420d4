/** Decides whether a request comes from the site that it is sent to, as the browser does for cookies. */
import type { PausedRequest } from "@host/engine/protocol";
import { getDomain } from "tldts";

/** Returns "firm.com" for "https://app.firm.com/page". */
const findSite = (address: string): string =>
  getDomain(address, { allowPrivateDomains: true }) ??
  (URL.canParse(address) ? new URL(address).hostname : "");

/**
 * Also returns true for links from other sites, which lead to pages where the user is logged in.
 *
 * @param addresses are those in the frame that sends the request and in the frames around it
 */
export function isFromSameSite(
  { request, resourceType }: Pick<PausedRequest, "request" | "resourceType">,
  [own = "", ...around]: readonly string[],
): boolean {
  const { method, url, headers } = request;
  if (resourceType === "Document" && method === "GET" && around.length === 0) return true;
  const { Origin: origin = "", Referer: referrer = "" } = headers;
  // Pages can hide their address. The last requests of such a page then seem to come from the page that
  // follows it. Those without an origin change nothing and are as harmless as a link.
  const isHidden = !referrer && (!origin || (origin === "null" && resourceType === "Document"));
  const sender = isHidden ? own : origin || referrer;
  const site = findSite(url);
  return [sender, ...around].every((address) => findSite(address) === site);
}
