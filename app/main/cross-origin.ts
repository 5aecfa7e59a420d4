/**
 * Chat servers only expect native clients, so their responses lack CORS headers. This module adds
 * them, but only for requests of the application's own pages.
 */
import type {
  HeadersReceivedResponse,
  OnHeadersReceivedListenerDetails,
  Session,
  WebFrameMain,
} from "electron";

/** Only the application's own pages are loaded from files. */
export const OWN_ORIGIN = "file://";

/** The upload of a group's picture needs the back end's cookies, for which "*" isn't allowed. */
export function needsCookies(url: string): boolean {
  const start = url.indexOf("authorize");
  return start >= 0 && url.includes("uploadChatAvatar", start);
}

interface Answer
  extends Pick<OnHeadersReceivedListenerDetails, "method" | "responseHeaders" | "url">,
    Partial<Pick<OnHeadersReceivedListenerDetails, "resourceType">> {
  /** The frame that sent the request; null once it has been removed. */
  frame?: Pick<WebFrameMain, "origin"> | null;
}

/** Of several types, browsers use the last valid one. */
const isVector = (headers: Record<string, string[]>): boolean =>
  Object.entries(headers).some(
    ([name, values]) => name.toLowerCase() === "content-type" && /svg/i.test(values.join()),
  );

export function letOwnPagesRead({
  frame,
  method,
  url,
  resourceType,
  responseHeaders = {},
}: Answer): HeadersReceivedResponse {
  if (frame?.origin !== OWN_ORIGIN) return {};
  // Some SVG pictures take minutes to draw. Pages convert them in a separate process instead.
  if (resourceType === "image" && isVector(responseHeaders)) return { cancel: true };
  const others = Object.entries(responseHeaders).filter(
    ([name]) => !name.toLowerCase().startsWith("access-control-"),
  );
  const isCredentialed = needsCookies(url);
  const headers = {
    ...Object.fromEntries(others),
    // Not always "file://": after a redirect to another server the browser compares with "null".
    "Access-Control-Allow-Origin": isCredentialed ? OWN_ORIGIN : "*",
    ...(isCredentialed && { "Access-Control-Allow-Credentials": "true" }),
  };
  if (method !== "OPTIONS") {
    return { responseHeaders: { ...headers, "Access-Control-Expose-Headers": "*" } };
  }
  // The preflight request, which chat servers don't support.
  return {
    statusLine: "HTTP/1.1 204 No Content",
    responseHeaders: {
      ...headers,
      "Access-Control-Allow-Methods": "*",
      "Access-Control-Allow-Headers": isCredentialed ? "X-Requested-With" : "*, Authorization",
      "Access-Control-Max-Age": "600",
    },
  };
}

export function openServersToOwnPages({ webRequest }: Session): void {
  webRequest.onHeadersReceived({ urls: ["http://*/*", "https://*/*"] }, (details, callback) =>
    callback(letOwnPagesRead(details)),
  );
}
