/** Sends and logs all HTTP requests. The log contains neither bodies nor secrets. */
import { CodedError, Codes } from "@/utils/coded-error";
import { DEBUG_I } from "@/utils/debug";
import { maskSecrets } from "@/utils/mask-secrets";

export type RequestOptions = Pick<
  RequestInit,
  "method" | "headers" | "body" | "cache" | "signal" | "credentials"
>;

/** Request data with secrets masked, for logs and error reports. */
export const describeRequest = (url: string, { method = "GET", headers }: RequestOptions = {}) => ({
  url: maskSecrets(url),
  method,
  headers: headers && maskSecrets(Object.fromEntries(new Headers(headers))),
});

export type RequestFacts = ReturnType<typeof describeRequest>;

export function logRequest(
  { method, url }: Pick<RequestFacts, "method" | "url">,
  outcome: "OK" | "Cached" | (string & {}),
  details: Readonly<Record<string, unknown>> = {},
): void {
  if (!DEBUG_I) return;
  const style = outcome === "OK" || outcome === "Cached" ? "greenPale" : "redPale";
  console.collapse(`HTTP ${method}`, "blueBg", url, "bluePale", outcome, style);
  for (const [name, detail] of Object.entries(details)) console.log(name, detail);
  console.groupEnd();
}

const CERTIFICATE = "HTTP_CERTIFICATE";

/** Gives an invalid certificate its own error code, since it isn't a network problem. */
async function findCode(url: string, error: unknown): Promise<string> {
  // Other errors come from an abort by the caller.
  if (!(error instanceof TypeError) || !/^https:/i.test(url)) return Codes.HTTP_REQUEST_FAIL;
  try {
    return (await localAPI.findCertificateProblem(url)) ? CERTIFICATE : Codes.HTTP_REQUEST_FAIL;
  } catch {
    return Codes.HTTP_REQUEST_FAIL;
  }
}

/** Resolves with the response, whatever its status. */
export async function fetchReply(url: string, options: RequestOptions = {}): Promise<Response> {
  try {
    return await fetch(url, options);
  } catch (error) {
    const facts = describeRequest(url, options);
    const { method } = facts;
    const code = await findCode(url, error);
    logRequest(facts, code, { request: facts, error });
    const detail = `Fetch.${method} from ${facts.url}\n    Request:\n        Method: ${method}`;
    throw new CodedError(code, { error, detail });
  }
}
