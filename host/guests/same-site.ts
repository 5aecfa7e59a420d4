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
 * @param shown are those of all pages that the frame has shown
 */
export function isFromSameSite(
  { request, resourceType }: Pick<PausedRequest, "request" | "resourceType">,
  [own = "", ...around]: readonly string[],
  shown: readonly string[] = [],
): boolean {
  const { method, url, headers } = request;
  if (resourceType === "Document" && method === "GET" && around.length === 0) return true;
  const { Origin: origin = "", Referer: referrer = "" } = headers;
  // Pages can ask the browser not to send their address.
  const isHidden = !referrer && (!origin || origin === "null");
  // Other requests go on when their page has been left, and then seem to come from the next page.
  const hidden = resourceType === "Document" ? [own] : [own, ...shown];
  const senders = isHidden ? hidden : [origin || referrer];
  const site = findSite(url);
  return [...senders, ...around].every((address) => findSite(address) === site);
}
