/** Plain requests to servers; every failure carries a code. */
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

/** A form in place of options is the body. */
export type OptionsOrForm = RequestOptions | FormData;

const readOptions = (options: OptionsOrForm = {}): RequestOptions =>
  options instanceof FormData ? { body: options } : options;

const STATUSES_WITH_CODE = [401, 402, 403, 405, 500];

const codeOfStatus = (status: number): string =>
  STATUSES_WITH_CODE.includes(status) ? `HTTP_STATUS_${status}` : Codes.HTTP_STATUS_ERROR;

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

/** Resolves with the reply when its status is a success. */
export async function request(url: string, options?: OptionsOrForm): Promise<Response> {
  const settings = readOptions(options);
  const facts = describeRequest(url, settings);
  const response = await fetchReply(url, settings);
  const { status } = response;
  if (response.ok) {
    logRequest(facts, "OK", { request: facts, status });
    return response;
  }
  // The body stays unread in the reply itself, for whoever handles the failure.
  const body = await response
    .clone()
    .text()
    .catch(() => "");
  const detail = describeReply(facts, response, body);
  logRequest(facts, `${status}`, { detail });
  throw new CodedError(codeOfStatus(status), `Status code is ${status}.`, {
    request: facts,
    response,
    detail,
  });
}

/** Reads a reply that may be in a Chinese character set. */
export async function getTextFromResponse(response: Response): Promise<string> {
  const type = response.headers.get("content-type")?.toLowerCase() ?? "";
  if (!type.includes("charset=gb")) return response.text();
  return new TextDecoder("gbk").decode(await response.arrayBuffer());
}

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

/** A failed status carries the reply's text as the extra `responseText`. */
export async function postJSON(url: string, options?: OptionsOrForm): Promise<unknown> {
  try {
    const response = await request(url, post(options));
    return await response.json();
  } catch (error) {
    const coded = CodedError.create(error);
    const { response, detail } = coded.extras;
    if (response instanceof Response) {
      const responseText = await response.text().catch(() => "");
      const shown = maskSecrets(responseText);
      coded.setExtras({ responseText, detail: `${shown}\n${"-".repeat(19)}\n${detail}` });
    }
    throw coded;
  }
}

/** The `data` of a reply that wraps it in a record with a status. */
export async function getJSONData(url: string, options?: OptionsOrForm): Promise<unknown> {
  const value = await getJSON(url, options);
  const shownUrl = maskSecrets(url);
  if (!value) {
    const message = `Server return a null json when get json from ${shownUrl}.`;
    throw new CodedError(Codes.HTTP_DATA_ERROR, message, { url: shownUrl });
  }
  const reply = isRecord(value) ? value : {};
  const status = reply.status || reply.result;
  if (status === "success" || status === "ok" || status === 200) return reply.data;
  const reason = reply.message || reply.reason || `The server data result is ${status}`;
  const json = maskSecrets(JSON.stringify(value));
  throw new CodedError(Codes.WRONG_RESULT, String(reason), {
    detail: `Fetch json data from ${shownUrl}\n    JSON: ${json}`,
  });
}

export const postJSONData = (url: string, options?: OptionsOrForm): Promise<unknown> =>
  getJSONData(url, post(options));

/** Ends the wait, not the work: the request itself goes on. */
export const timeout = <T>(
  promise: PromiseLike<T>,
  milliseconds = 15_000,
  error: unknown = new Error("timeout"),
): Promise<T> => limitTimePromise(promise, milliseconds, error);
