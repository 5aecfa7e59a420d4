/**
 * Chat servers know native clients only, so their answers lack the headers by which a browser lets
 * a page of another origin read them. They are added here, for the application's own pages alone.
 */
import type {
  HeadersReceivedResponse,
  OnHeadersReceivedListenerDetails,
  Session,
  WebFrameMain,
} from "electron";

/** Only the application's own pages come from files. */
const OWN_ORIGIN = "file://";

interface Answer extends Pick<OnHeadersReceivedListenerDetails, "method" | "responseHeaders"> {
  /** The frame that asked; none once it has gone. */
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
  // Not the page's own origin: after a redirect to another server the browser calls that "null".
  const headers = { ...Object.fromEntries(others), "Access-Control-Allow-Origin": "*" };
  if (method !== "OPTIONS") {
    return { responseHeaders: { ...headers, "Access-Control-Expose-Headers": "*" } };
  }
  // The question that the browser asks before a request with headers of its own.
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
