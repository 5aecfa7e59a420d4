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
const OWN_ORIGIN = "file://";

interface Answer extends Pick<OnHeadersReceivedListenerDetails, "method" | "responseHeaders"> {
  /** The frame that sent the request; null once it has been removed. */
  frame?: Pick<WebFrameMain, "origin"> | null;
}

export function letOwnPagesRead({
  frame,
  method,
  responseHeaders = {},
}: Answer): HeadersReceivedResponse {
  if (frame?.origin !== OWN_ORIGIN) return {};
  const others = Object.entries(responseHeaders).filter(
    ([name]) => !name.toLowerCase().startsWith("access-control-"),
  );
  // Not "file://": after a redirect to another server the browser compares with the origin "null".
  const headers = { ...Object.fromEntries(others), "Access-Control-Allow-Origin": "*" };
  if (method !== "OPTIONS") {
    return { responseHeaders: { ...headers, "Access-Control-Expose-Headers": "*" } };
  }
  // The preflight request, which chat servers don't support.
  return {
    statusLine: "HTTP/1.1 204 No Content",
    responseHeaders: {
      ...headers,
      "Access-Control-Allow-Methods": "*",
      "Access-Control-Allow-Headers": "*, Authorization",
      "Access-Control-Max-Age": "600",
    },
  };
}

export function openServersToOwnPages({ webRequest }: Session): void {
  webRequest.onHeadersReceived({ urls: ["http://*/*", "https://*/*"] }, (details, callback) =>
    callback(letOwnPagesRead(details)),
  );
}
