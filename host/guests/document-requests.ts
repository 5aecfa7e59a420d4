/** Decides about the documents that an embedded page loads, and adapts them to a frame. */
import type { EngineSession } from "@host/engine/connection";
import type { Header, PausedRequest } from "@host/engine/protocol";
import { allowFraming } from "./framing";

/** A response that has been read already. */
export interface StoredResponse {
  responseCode: number;
  responseHeaders: Header[];
  body: string;
}

export interface DocumentOwner {
  /** Whether the request is for the embedded page itself, not for a frame inside it. */
  isOwnFrame(frameId: string): boolean;
  mayNavigate(url: string, isRedirect: boolean): boolean;
  /** Asks the application about any document, also in a frame inside the embedded page. */
  mayLoad(url: string, frameId: string): Promise<boolean>;
  readonly isSandboxed: boolean;
  /** Adds or removes the frame's sandbox, which the next page gets. */
  changeSandbox(isSandboxed: boolean): Promise<void>;
  /**
   * Repeats the current load when it has failed. A given response is used instead of asking the
   * server again.
   */
  loadAgain(url: string, response: StoredResponse | null): void;
  /** Returns a response that was given to `loadAgain`, once. */
  takeResponse(url: string): StoredResponse | null;
}

/** Answered without content, which ends a load and keeps the page. */
export const NOTHING = "http://127.0.0.1:9/tavrix/nothing";

const findHeader = (headers: readonly Header[], name: string): string =>
  headers.find((header) => header.name.toLowerCase() === name)?.value.toLowerCase() ?? "";

const isShownPdf = (headers: readonly Header[]): boolean =>
  findHeader(headers, "content-type").startsWith("application/pdf") &&
  !findHeader(headers, "content-disposition").startsWith("attachment");

async function handleRequest(frame: EngineSession, paused: PausedRequest, owner: DocumentOwner) {
  const { requestId, request, frameId, redirectedRequestId } = paused;
  if (request.url === NOTHING)
    return frame.send("Fetch.fulfillRequest", { requestId, responseCode: 204 });
  if (!(await owner.mayLoad(request.url, frameId)))
    return frame.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
  const response = owner.isOwnFrame(frameId) ? owner.takeResponse(request.url) : null;
  if (response) return frame.send("Fetch.fulfillRequest", { requestId, ...response });
  const isAllowed =
    !owner.isOwnFrame(frameId) || owner.mayNavigate(request.url, redirectedRequestId !== undefined);
  if (isAllowed) return frame.send("Fetch.continueRequest", { requestId });
  return frame.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
}

async function readResponse(
  frame: EngineSession,
  { requestId, responseStatusCode = 200 }: PausedRequest,
  responseHeaders: Header[],
): Promise<StoredResponse> {
  const { body, base64Encoded } = await frame.send("Fetch.getResponseBody", { requestId });
  return {
    responseCode: responseStatusCode,
    responseHeaders,
    body: base64Encoded ? body : Buffer.from(body).toString("base64"),
  };
}

async function handleResponse(frame: EngineSession, paused: PausedRequest, owner: DocumentOwner) {
  const { requestId, request, responseStatusCode = 0, responseHeaders = [] } = paused;
  const hasContent = responseStatusCode < 300 || responseStatusCode >= 400;
  if (!hasContent) return frame.send("Fetch.continueRequest", { requestId });
  // The browser doesn't show PDFs in a sandbox.
  const isSandboxed = !isShownPdf(responseHeaders);
  if (isSandboxed !== owner.isSandboxed) {
    // The result of a form can't be requested a second time.
    const response =
      request.method === "GET" ? null : await readResponse(frame, paused, responseHeaders);
    await owner.changeSandbox(isSandboxed);
    owner.loadAgain(request.url, response);
    return frame.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  }
  const headers = allowFraming(responseHeaders);
  if (!headers) return frame.send("Fetch.continueRequest", { requestId });
  // The browser has read the headers already, and reads them again only with a new response.
  const response = await readResponse(frame, paused, headers);
  return frame.send("Fetch.fulfillRequest", { requestId, ...response });
}

/** @param storeCookies is awaited before the page receives a response */
export function followDocumentRequests(
  frame: EngineSession,
  owner: DocumentOwner,
  storeCookies: () => Promise<unknown>,
): void {
  const handle = async (paused: PausedRequest): Promise<unknown> => {
    const { requestId, resourceType, frameId, responseErrorReason, responseStatusCode } = paused;
    if (responseErrorReason) return frame.send("Fetch.continueRequest", { requestId });
    if (responseStatusCode === undefined) return handleRequest(frame, paused, owner);
    await storeCookies();
    return resourceType === "Document" && owner.isOwnFrame(frameId)
      ? handleResponse(frame, paused, owner)
      : frame.send("Fetch.continueRequest", { requestId });
  };
  frame.on("Fetch.requestPaused", (paused) => {
    // The frame can be removed, or the load cancelled, in the meantime.
    handle(paused).catch(() => {});
  });
  const patterns = [
    { resourceType: "Document", requestStage: "Request" },
    ...["Document", "XHR", "Fetch"].map((resourceType) => ({
      resourceType,
      requestStage: "Response",
    })),
  ];
  frame.send("Fetch.enable", { patterns }).catch(() => {});
}
