/** HTTP requests whose failures are errors with a code. */
import { CodedError, Codes } from "@/utils/coded-error";
import { isRecord } from "@/utils/is-record";
import { maskSecrets } from "@/utils/mask-secrets";
import { limitTimePromise } from "@/utils/promise";
import {
  describeRequest,
  fetchReply,
  logRequest,
  type RequestFacts,
  type RequestOptions,
} from "./fetch-reply";

export type { RequestOptions };

/** A `FormData` is used as the request's body. */
export type OptionsOrForm = RequestOptions | FormData;

/**
 * Nothing passed becomes `{}`, and a form becomes the `body` of new options, so the functions
 * below handle one shape.
 */
const readOptions = (options: OptionsOrForm = {}): RequestOptions =>
  options instanceof FormData ? { body: options } : options;

const STATUSES_WITH_CODE = [401, 402, 403, 405, 500];

/**
 * A listed status keeps its number in the code, so 403 gives `HTTP_STATUS_403`; an unlisted one
 * such as 404 gives the general `Codes.HTTP_STATUS_ERROR`.
 */
const codeOfStatus = (status: number): string =>
  STATUSES_WITH_CODE.includes(status) ? `HTTP_STATUS_${status}` : Codes.HTTP_STATUS_ERROR;

/**
 * Falsy values print as blank, so a request without headers still has its label, and a reply whose
 * `ok` is false shows an empty `OK`.
 */
const printLines = (lines: readonly (readonly [string, unknown])[]): string =>
  lines.map(([label, value]) => `        ${label}: ${value || ""}`).join("\n");

function describeReply(facts: RequestFacts, response: Response, body: string): string {
  const request = printLines([
    ["Method", facts.method],
    ["Headers", facts.headers && JSON.stringify(facts.headers)],
  ]);
  const reply = printLines([
    ["Type", response.type],
    ["Status", response.status],
    ["OK", response.ok],
    ["Redirected", response.redirected],
    ["StatusText", response.statusText],
  ]);
  const head = `Fetch from ${facts.url}\n    Request:\n${request}\n    Response:\n${reply}`;
  return body ? `${head}\n        Body: ${maskSecrets(body)}` : head;
}

/** Resolves with the response, or rejects when its status isn't a success. */
export async function request(url: string, options?: OptionsOrForm): Promise<Response> {
  const settings = readOptions(options);
  const facts = describeRequest(url, settings);
  const response = await fetchReply(url, settings);
  const { status } = response;
  if (response.ok) {
    logRequest(facts, "OK", { request: facts, status });
    return response;
  }
  // Read from a clone, so that the caller can still read the body of the response.
  const body = await response
    .clone()
    .text()
    .catch(() => "");
  const detail = describeReply(facts, response, body);
  logRequest(facts, `${status}`, { detail });
  // The response travels in the extras with its own body unread, since only the clone was
  // consumed; `postJSON` relies on this to read the text.
  throw new CodedError(codeOfStatus(status), `Status code is ${status}.`, {
    request: facts,
    response,
    detail,
  });
}

/** Decodes GBK and GB2312 responses, too. */
export async function getTextFromResponse(response: Response): Promise<string> {
  // Lower-casing lets `text/html; charset=GB2312` match. GBK contains GB2312, so one decoder reads
  // both, whereas `text()` would decode the bytes as UTF-8.
  const type = response.headers.get("content-type")?.toLowerCase() ?? "";
  if (!type.includes("charset=gb")) return response.text();
  return new TextDecoder("gbk").decode(await response.arrayBuffer());
}

/**
 * `method` comes after the spread, so it overrides a method in the caller's options, which are
 * copied and not changed.
 */
const post = (options?: OptionsOrForm): RequestOptions => ({
  ...readOptions(options),
  method: "POST",
});

export const getText = async (url: string, options?: OptionsOrForm): Promise<string> =>
  getTextFromResponse(await request(url, options));

export const postText = async (url: string, options?: OptionsOrForm): Promise<string> =>
  (await request(url, post(options))).text();

export const getJSON = async (url: string, options?: OptionsOrForm): Promise<unknown> =>
  (await request(url, options)).json();

/** When the request fails, the error's extra `responseText` holds the response's text. */
export async function postJSON(url: string, options?: OptionsOrForm): Promise<unknown> {
  try {
    const response = await request(url, post(options));
    return await response.json();
  } catch (error) {
    const coded = CodedError.create(error);
    const { response, detail } = coded.extras;
    // An error that carries no response has no text to read and is thrown on without the new
    // extras.
    if (response instanceof Response) {
      const responseText = await response.text().catch(() => "");
      const shown = maskSecrets(responseText);
      coded.setExtras({ responseText, detail: `${shown}\n${"-".repeat(19)}\n${detail}` });
    }
    throw coded;
  }
}

/** Returns the `data` of a response of the form {status, data}. */
export async function getJSONData(url: string, options?: OptionsOrForm): Promise<unknown> {
  const value = await getJSON(url, options);
  const shownUrl = maskSecrets(url);
  // Besides `null`, a parsed `0`, `false` or empty string is rejected here.
  if (!value) {
    const message = `Server return a null json when get json from ${shownUrl}.`;
    throw new CodedError(Codes.HTTP_DATA_ERROR, message, { url: shownUrl });
  }
  // A truthy value that isn't a record, such as the number 5, counts as an empty reply and fails
  // below with "The server data result is undefined".
  const reply = isRecord(value) ? value : {};
  // `result` counts only if `status` is falsy: `{result: "ok", data: 7}` gives 7, while `{status:
  // "fail", result: "ok"}` is rejected.
  const status = reply.status || reply.result;
  if (status === "success" || status === "ok" || status === 200) return reply.data;
  const reason = reply.message || reply.reason || `The server data result is ${status}`;
  const json = maskSecrets(JSON.stringify(value));
  throw new CodedError(Codes.WRONG_RESULT, String(reason), {
    detail: `Fetch json data from ${shownUrl}\n    JSON: ${json}`,
  });
}

/**
 * `getJSONData` hands its options on to `request` unchanged, so setting the method here is enough.
 */
export const postJSONData = (url: string, options?: OptionsOrForm): Promise<unknown> =>
  getJSONData(url, post(options));

/** Rejects after a time limit. The request itself isn't aborted. */
export const timeout = <T>(
  promise: PromiseLike<T>,
  milliseconds = 15_000,
  error: unknown = new Error("timeout"),
): Promise<T> => limitTimePromise(promise, milliseconds, error);
