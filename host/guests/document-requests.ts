/**
 * Decides about the documents that an embedded page loads, and adapts them to a frame. Pages from
 * files also get all their other files here.
 */
import type { EngineSession } from "@host/engine/connection";
import type { Header, PausedRequest } from "@host/engine/protocol";
import { type FileSite, isFileAddress, readFileResponse } from "./file-site";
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
  /** Asks the application about documents, also in frames inside the embedded page, and files. */
  mayLoad(url: string, frameId: string, resourceType: string): Promise<boolean>;
  /** Null for pages from the web. */
  readonly files: FileSite | null;
  /** Called when the embedded page itself is a file that can't be read. */
  handleUnreadableFile(): void;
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

const readHeader = (headers: readonly Header[], name: string): string =>
  headers
    .filter((header) => header.name.toLowerCase() === name)
    .map(({ value }) => value.toLowerCase())
    .join();

/** Of several content types, the browser uses the last one. */
const isShownPdf = (headers: readonly Header[]): boolean =>
  /^application\/pdf[^,]*$/.test(readHeader(headers, "content-type")) &&
  !readHeader(headers, "content-disposition").startsWith("attachment");

/** Returns whether the page has to load again, because the browser shows no PDFs in a sandbox. */
async function adaptSandbox(
  frame: EngineSession,
  { requestId, request: { url } }: PausedRequest,
  headers: readonly Header[],
  owner: DocumentOwner,
  readAnswer: () => Promise<StoredResponse | null>,
): Promise<boolean> {
  const isSandboxed = !isShownPdf(headers);
  if (isSandboxed === owner.isSandboxed) return false;
  const response = await readAnswer();
  await owner.changeSandbox(isSandboxed);
  owner.loadAgain(url, response);
  await frame.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  return true;
}

async function answerFromDisk(
  frame: EngineSession,
  paused: PausedRequest,
  url: string,
  isOwnPage: boolean,
  owner: DocumentOwner,
) {
  const { requestId, request } = paused;
  const response = await readFileResponse(url, request.headers.Range).catch(() => null);
  if (!response) {
    if (isOwnPage) owner.handleUnreadableFile();
    return frame.send("Fetch.failRequest", { requestId, errorReason: "Failed" });
  }
  const { responseHeaders } = response;
  if (isOwnPage && (await adaptSandbox(frame, paused, responseHeaders, owner, async () => null)))
    return;
  return frame.send("Fetch.fulfillRequest", { requestId, ...response });
}

async function handleRequest(frame: EngineSession, paused: PausedRequest, owner: DocumentOwner) {
  const { requestId, request, frameId, resourceType, redirectedRequestId } = paused;
  if (request.url === NOTHING)
    return frame.send("Fetch.fulfillRequest", { requestId, responseCode: 204 });
  const isOwnPage = resourceType === "Document" && owner.isOwnFrame(frameId);
  const response = isOwnPage ? owner.takeResponse(request.url) : null;
  if (response) return frame.send("Fetch.fulfillRequest", { requestId, ...response });
  const url = owner.files?.toFileAddress(request.url) ?? request.url;
  const isFile = url !== request.url;
  // Under its real address, a file would have the origin of the application's pages.
  if (!isFile && isFileAddress(url))
    return frame.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  if (isOwnPage && !owner.mayNavigate(url, redirectedRequestId !== undefined))
    return frame.send("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  if (!(await owner.mayLoad(url, frameId, resourceType)))
    return frame.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
  if (isFile) return answerFromDisk(frame, paused, url, isOwnPage, owner);
  return frame.send("Fetch.continueRequest", { requestId });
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
  // The result of a form can't be requested a second time.
  const readResult = async () =>
    request.method === "GET" ? null : readResponse(frame, paused, responseHeaders);
  if (await adaptSandbox(frame, paused, responseHeaders, owner, readResult)) return;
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
    ...(owner.files ? [{ urlPattern: `${owner.files.origin}/*`, requestStage: "Request" }] : []),
    ...["Document", "XHR", "Fetch"].map((resourceType) => ({
      resourceType,
      requestStage: "Response",
    })),
  ];
  frame.send("Fetch.enable", { patterns }).catch(() => {});
}
