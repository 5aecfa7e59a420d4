/**
 * The `session.webRequest` module: lets the main process inspect and change requests and responses.
 * CORS preflight requests are answered here and don't reach the server.
 */
import type * as Electron from "electron";
import type { Calls } from "./electron-types";
import { deliverPicture, mayBlockPage } from "./endless-pictures";
import type { EngineSession } from "./engine/connection";
import type { Header, PausedRequest } from "./engine/protocol";
import type { PageFrame } from "./ipc-main";
import type { PageContents } from "./page-contents";
import type { WebContents } from "./web-contents";

type HeaderLists = Record<string, string[]>;

interface RequestDetails {
  id: number;
  url: string;
  method: string;
  webContentsId: number;
  webContents: PageContents;
  frame: PageFrame | null;
  resourceType: string;
  referrer: string;
  timestamp: number;
}

type Listener = (details: never, callback: never) => void;
interface Rule {
  urls: string[];
  listener: Listener;
}

interface HeadersAnswer {
  cancel?: boolean;
  responseHeaders?: Record<string, string | string[]>;
  statusLine?: string;
}
interface RequestAnswer {
  cancel?: boolean;
  requestHeaders?: Record<string, string | string[]>;
}

const resourceTypes: Record<string, string> = {
  Image: "image",
  Media: "media",
  Font: "font",
  Script: "script",
  Stylesheet: "stylesheet",
  XHR: "xhr",
  Fetch: "xhr",
};

/**
 * Covers all hosts except the page channel's, whose name begins with "_". Pausing those requests
 * would slow down every call.
 */
export const otherHosts = [
  "https://*",
  // Addresses with a user name, and subdomains that begin with an underscore.
  "http://*@*",
  "http://_*.*.*",
  ...Array.from("abcdefghijklmnopqrstuvwxyz0123456789-[", (first) => `http://${first}*`),
];

const isPreflight = ({ request, resourceType }: PausedRequest) =>
  resourceType === "Preflight" ||
  (request.method === "OPTIONS" && "Access-Control-Request-Method" in request.headers);

function readHeaders(headers: readonly Header[]): HeaderLists {
  const lists: HeaderLists = {};
  for (const { name, value } of headers) lists[name] = [...(lists[name] ?? []), value];
  return lists;
}

export function writeHeaders(headers: Record<string, string | string[]>): Header[] {
  return Object.entries(headers).flatMap(([name, values]) =>
    [values].flat().map((value) => ({ name, value })),
  );
}

/** Matches "https://*.example.com/*" and "<all_urls>". */
function matches(pattern: string, url: string): boolean {
  if (pattern === "<all_urls>") return true;
  const text = pattern.replace(/[.+?^${}()|[\]\\]/g, "\\$&").replaceAll("*", ".*");
  return new RegExp(`^${text}$`).test(url);
}

export class WebRequest {
  #beforeRequest: Rule | null = null;
  #headersReceived: Rule | null = null;
  #beforeSendHeaders: Rule | null = null;
  #lastId = 0;
  /** Called when `patterns` has changed. */
  onChange: () => void = () => {};

  /** Only called for documents and files of embedded pages. */
  onBeforeRequest(...args: unknown[]): void {
    this.#beforeRequest = readRule(args);
  }

  onHeadersReceived(...args: unknown[]): void {
    this.#headersReceived = readRule(args);
    this.onChange();
  }

  onBeforeSendHeaders(...args: unknown[]): void {
    this.#beforeSendHeaders = readRule(args);
  }

  /** Patterns of requests that the browser pauses. */
  get patterns() {
    const responses = Object.keys(resourceTypes).flatMap((resourceType) =>
      otherHosts.map((urlPattern) => ({ urlPattern, resourceType, requestStage: "Response" })),
    );
    // Preflight requests can't be selected by resource type.
    const requests = otherHosts.map((urlPattern) => ({ urlPattern, requestStage: "Request" }));
    return this.#headersReceived ? [...requests, ...responses] : [];
  }

  /** Asks whether an embedded page may load a document or a file. */
  async mayLoad(
    webContents: PageContents,
    url: string,
    type: string,
    isMain: boolean,
  ): Promise<boolean> {
    const rule = findRule(this.#beforeRequest, url);
    if (!rule) return true;
    const frameType = isMain ? "mainFrame" : "subFrame";
    const resourceType = type === "Document" ? frameType : (resourceTypes[type] ?? "other");
    return !(await ask<{ cancel?: boolean }>(rule, { url, resourceType, webContents })).cancel;
  }

  async handle(contents: WebContents, session: EngineSession, paused: PausedRequest) {
    const { requestId } = paused;
    if (paused.responseErrorReason) return session.send("Fetch.continueRequest", { requestId });
    if (isPreflight(paused)) return this.#answerPreflight(contents, session, paused);
    if (paused.responseStatusCode === undefined)
      return session.send("Fetch.continueRequest", { requestId });

    const { responseStatusCode: code, responseStatusText: phrase = "" } = paused;
    const headers = readHeaders(paused.responseHeaders ?? []);
    const answer = await this.#askAboutHeaders(contents, paused, code, phrase, headers);
    if (answer.cancel)
      return session.send("Fetch.failRequest", { requestId, errorReason: "BlockedByClient" });
    const response = {
      responseCode: readStatus(answer.statusLine) ?? code,
      responseHeaders: writeHeaders(answer.responseHeaders ?? headers),
    };
    const isRiskyPicture = paused.resourceType === "Image" && mayBlockPage(paused);
    if (isRiskyPicture && (await deliverPicture(session, paused, response))) return;
    if (!answer.responseHeaders) return session.send("Fetch.continueRequest", { requestId });
    return session.send("Fetch.continueResponse", { requestId, ...response });
  }

  async #answerPreflight(contents: WebContents, session: EngineSession, paused: PausedRequest) {
    const { requestId } = paused;
    const answer = await this.#askAboutHeaders(contents, paused, 204, "No Content", {});
    if (answer.cancel || !answer.responseHeaders)
      return session.send("Fetch.continueRequest", { requestId });
    return session.send("Fetch.fulfillRequest", {
      requestId,
      responseCode: readStatus(answer.statusLine) ?? 204,
      responseHeaders: writeHeaders(answer.responseHeaders),
    });
  }

  /** Asks how to send a request of a page or an embedded page. */
  async changeRequest(
    contents: PageContents,
    frame: PageFrame | null,
    paused: PausedRequest,
    requestHeaders: Record<string, string>,
  ): Promise<RequestAnswer> {
    const rule = findRule(this.#beforeSendHeaders, paused.request.url);
    if (!rule) return {};
    return ask<RequestAnswer>(rule, { ...this.#describe(contents, frame, paused), requestHeaders });
  }

  async #askAboutHeaders(
    contents: WebContents,
    paused: PausedRequest,
    statusCode: number,
    phrase: string,
    responseHeaders: HeaderLists,
  ): Promise<HeadersAnswer> {
    const rule = findRule(this.#headersReceived, paused.request.url);
    if (!rule) return {};
    const frame = contents.isMainFrame(paused.frameId) ? contents.mainFrame : null;
    return ask<HeadersAnswer>(rule, {
      ...this.#describe(contents, frame, paused),
      statusCode,
      statusLine: `HTTP/1.1 ${statusCode} ${phrase}`,
      responseHeaders,
    });
  }

  #describe(
    contents: PageContents,
    frame: PageFrame | null,
    { request, resourceType }: PausedRequest,
  ) {
    return {
      id: ++this.#lastId,
      url: request.url,
      method: request.method,
      webContentsId: contents.id,
      webContents: contents,
      frame,
      resourceType: resourceTypes[resourceType] ?? "other",
      referrer: request.headers.Referer ?? "",
      timestamp: Date.now(),
    } satisfies RequestDetails;
  }
}

function readRule(args: unknown[]): Rule | null {
  const listener = args.at(-1);
  if (typeof listener !== "function") return null;
  const filter = args.length > 1 ? (args[0] as { urls?: string[] }) : {};
  return { urls: filter.urls ?? ["<all_urls>"], listener: listener as Listener };
}

function findRule(rule: Rule | null, url: string): Rule | null {
  return rule?.urls.some((pattern) => matches(pattern, url)) ? rule : null;
}

function ask<Answer extends object>({ listener }: Rule, details: object): Promise<Answer> {
  return new Promise((resolve) => {
    listener(details as never, ((answer?: Answer) => resolve(answer ?? ({} as Answer))) as never);
  });
}

const readStatus = (line = ""): number | undefined => {
  const code = Number(line.split(" ")[1]);
  return Number.isInteger(code) && code >= 200 ? code : undefined;
};

export const webRequest = new WebRequest() satisfies Calls<
  Pick<Electron.WebRequest, "onBeforeRequest" | "onHeadersReceived" | "onBeforeSendHeaders">
>;
