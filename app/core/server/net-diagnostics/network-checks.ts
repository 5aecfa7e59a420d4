/** Checks the connection to the server with the network tools that the system provides. */
import { lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import { QUESTION_HEADERS, writeQuestion } from "@/core/server/server-api";
import platform from "@/platform";
import { fetchReply } from "@/platform/common/fetch-reply";
import { CodedError, Codes } from "@/utils/coded-error";
import { maskSecrets } from "@/utils/mask-secrets";
import { isValidIP } from "@/utils/string-helper";
import type { Report } from "./report";

/**
 * In milliseconds, compared after rounding: 1000.4 still passes, 1000.5 becomes 1001 and is slow.
 */
const SLOW_PING = 1000;
/** Without a reply to the ping, each missing hop waits for its own timeout. */
const TRACEROUTE_LIMIT = 15_000;
/**
 * Milliseconds for the whole exchange, including reading the body.
 */
const REPLY_LIMIT = 6000;
/**
 * These get a code of their own, such as HTTP_STATUS_405. Others, such as 500, share
 * HTTP_STATUS_ERROR.
 */
const STATUSES_WITH_CODE = [401, 402, 403, 405];

interface Target {
  readonly user: User;
  /** IPv6 addresses have no brackets here. */
  readonly hostname: string;
  /**
   * Kept as text, so it is converted to a number for the connection check.
   */
  readonly port: string;
  readonly serverInfoUrl: string;
}

/**
 * A host name can't contain a colon, so one is enough to recognise IPv6. For the rest, isValidIP
 * is only asked about text made of digits and dots.
 */
const isAddress = (hostname: string): boolean =>
  hostname.includes(":") || (/^[\d.]+$/.test(hostname) && isValidIP(hostname));

/**
 * Turns a caught value into fields of a finding. Callers spread the result, so a key written after
 * it wins, as the message does in traceRoute.
 */
function readFailure(error: unknown, code: string) {
  const failure = CodedError.create(error, code);
  return { code: failure.code, detail: failure.detailMessage, error: failure };
}

function checkNameServers(report: Report): void {
  if (!platform.has("netTools.getNameServers")) return;
  const servers = platform.call("netTools.getNameServers");
  // One other server is enough to skip the warning. An empty list gives the warning too, since
  // `some` is false for it.
  if (servers.some((server) => server !== "127.0.0.1")) return;
  report.add("warning", { code: Codes.NAMESERVER_NOT_FOUND, detail: servers.join(", ") });
}

/**
 * Returns the host's IP address, null if the name can't be resolved, or undefined if the check
 * isn't available.
 */
async function lookUp(report: Report, hostname: string): Promise<string | null | undefined> {
  if (!platform.has("netTools.dnsLookup")) return undefined;
  try {
    const ip = await platform.call("netTools.dnsLookup", hostname);
    const message = lang.format("diagnostics.resolveHostname", { hostname, ip });
    report.add("info", { hostname, ip, message });
    return ip;
  } catch (error) {
    report.add("error", { hostname, ...readFailure(error, Codes.NET_LOOKUP_FAIL) });
    return null;
  }
}

/** Adds a note to the report if the tool isn't installed, which isn't an error of the server. */
function skipMissing(report: Report, error: unknown, tool: string): boolean {
  // True means that the error is dealt with and the caller must not report it again.
  if (!(error instanceof CodedError && error.extras.isMissing)) return false;
  report.add("info", { message: lang.format("diagnostics.toolMissing", { tool }) });
  return true;
}

/** Returns null if the check isn't available. */
async function ping(report: Report, hostname: string): Promise<boolean | null> {
  if (!platform.has("netTools.ping")) return null;
  try {
    const { time, output } = await platform.call("netTools.ping", hostname);
    // The rounded time is used for both the comparison and the message, so the two can't
    // contradict each other.
    const facts = { hostname, pingTime: Math.round(Number(time)) };
    const isSlow = facts.pingTime > SLOW_PING;
    const key = isSlow ? "diagnostics.pingWithLongTime" : "diagnostics.pingLogs";
    const finding = { ...facts, message: lang.format(key, facts), detail: output };
    report.add(isSlow ? "warning" : "info", finding);
    return true;
  } catch (error) {
    // Null rather than false: a missing program says nothing about the host, so it must not count
    // as a reason for the failed login.
    if (skipMissing(report, error, "ping")) return null;
    report.add("error", { hostname, ...readFailure(error, Codes.NET_PING_FAIL) });
    return false;
  }
}

/**
 * False only if a trace was tried and failed. A trace that couldn't be made returns true, because
 * it explains nothing.
 */
async function traceRoute(report: Report, hostname: string, limit: number): Promise<boolean> {
  if (!platform.has("netTools.traceroute")) return true;
  try {
    const detail = await platform.call("netTools.traceroute", hostname, limit);
    const message = lang.format("diagnostics.tracerouteInfo", { hostname });
    report.add("info", { hostname, message, detail });
    return true;
  } catch (error) {
    if (skipMissing(report, error, "traceroute")) return true;
    const message = lang.format("diagnostics.tracerouteError", { hostname });
    const failure = readFailure(error, Codes.NET_TRACEROUTE_ERROR);
    // The message comes last so that it can't be replaced by a field of the failure.
    report.add("error", { hostname, ...failure, message });
    return false;
  }
}

/** Returns the text of the error code, or of a more general code if it has none. */
const textFor = (finding: { readonly code: string }, general: string): string =>
  lang.format(`error.${finding.code}`, finding) || lang.error(general);

/**
 * The browser engine only reports that a request has failed. The main process can find the reason.
 */
async function findFailureCode({ hostname, port }: Target, error: unknown): Promise<string> {
  const { code } = CodedError.create(error, Codes.HTTP_ERROR);
  // Any other code already names a reason, so no further connection is tried.
  if (code !== Codes.HTTP_REQUEST_FAIL) return code;
  if (!platform.has("netTools.findConnectionProblem")) return Codes.HTTP_ERROR;
  const problem = await platform.call("netTools.findConnectionProblem", hostname, Number(port));
  // ECONNREFUSED, for example, becomes HTTP_ECONNREFUSED. Null means that no problem was found,
  // which leaves the general code.
  return problem ? `HTTP_${problem}` : Codes.HTTP_ERROR;
}

/** Sends the same request as a login and adds the whole reply to the report. */
async function askServer(report: Report, target: Target): Promise<boolean> {
  const { user, hostname, port, serverInfoUrl } = target;
  // The clock starts here. The catch block reads the same signal to tell a timeout from other
  // failures.
  const signal = AbortSignal.timeout(REPLY_LIMIT);
  const facts = { hostname, port, serverInfoUrl };
  try {
    const body = writeQuestion(user, user.apiVersion);
    const options = { method: "POST", headers: QUESTION_HEADERS, body, signal };
    const response = await fetchReply(serverInfoUrl, options);
    // Parsed before the status is looked at, so a body that isn't JSON ends in the catch block
    // whatever its status.
    const reply: unknown = await response.json();
    const { status, statusText, headers } = response;
    // The body is masked because it can contain a session token and users pass the report on.
    const detail = [
      `POST to ${serverInfoUrl}`,
      "    Response:",
      `        Headers: ${JSON.stringify(Object.fromEntries(headers))}`,
      `        Status: ${status} - ${statusText}`,
      `        Body: ${JSON.stringify(maskSecrets(reply))}`,
    ].join("\n");
    if (status === 200) {
      const message = lang.format("diagnostics.serverInfo", facts);
      report.add("info", { ...facts, message, detail });
      return true;
    }
    const hasCode = STATUSES_WITH_CODE.includes(status);
    const code = hasCode ? `HTTP_STATUS_${status}` : Codes.HTTP_STATUS_ERROR;
    const message = textFor({ ...facts, code }, Codes.HTTP_STATUS_ERROR);
    report.add("error", { ...facts, code, message, detail });
  } catch (error) {
    // The timeout is tested first, which also avoids another connection attempt when the reason is
    // known.
    const code = signal.aborted ? Codes.HTTP_ETIMEDOUT : await findFailureCode(target, error);
    const isRubbish = error instanceof SyntaxError;
    // Only chooses the fallback text. A page such as "<html>" fails to parse and keeps the code
    // HTTP_ERROR, but if that code has no text, the one about wrong data is shown.
    const general = isRubbish ? Codes.HTTP_DATA_ERROR : Codes.HTTP_REQUEST_FAIL;
    const { detail, error: failure } = readFailure(error, code);
    const finding = { ...facts, url: serverInfoUrl, code, detail, error: failure };
    report.add("error", { ...finding, message: textFor(finding, general) });
  }
  return false;
}

/** Returns whether a reason for the failed login was found. */
export async function checkNetwork(
  report: Report,
  user: User,
  loginError: CodedError,
): Promise<boolean> {
  const { server } = user;
  // Nothing can be checked without a server, so the caller reports the login error itself.
  if (!server) return false;
  // Removes the brackets of an IPv6 address: "[::1]" becomes "::1".
  const hostname = server.hostname.replace(/^\[|\]$/g, "");
  let isExplained = false;
  // Being offline is already a reason, but the other checks still run and can add findings.
  if (!navigator.onLine) {
    report.add("warning", { code: "NET_OFFLINE" });
    isExplained = true;
  }
  // Stays undefined if the lookup isn't available, and then the subnet isn't compared.
  let ip: string | undefined = hostname;
  if (!isAddress(hostname)) {
    checkNameServers(report);
    const found = await lookUp(report, hostname);
    // The remaining checks need the name to be resolved. The lookup has already reported its
    // error, so the login failure counts as explained.
    if (found === null) return true;
    ip = found;
  }
  const isReached = await ping(report, hostname);
  const isNear =
    ip !== undefined &&
    platform.has("netTools.isSameSubnet") &&
    platform.call("netTools.isSameSubnet", ip);
  // A host in the same subnet isn't traced. The time limit applies when the ping failed and also
  // when it wasn't available.
  const isWayKnown =
    isNear || (await traceRoute(report, hostname, isReached ? 0 : TRACEROUTE_LIMIT));
  // Prefers the address that the failed login used, so that the same request is repeated.
  const { serverInfoUrl } = loginError.extras;
  const url = typeof serverInfoUrl === "string" ? serverInfoUrl : user.webServerInfoUrl;
  const target = { user, hostname, port: server.port, serverInfoUrl: url };
  // Asked even after a failed ping or trace, because a host can ignore pings and still answer
  // requests. Putting this call into the condition below could skip it.
  const isAnswering = await askServer(report, target);
  // An unavailable ping is null and doesn't count. A slow one doesn't either: 1500 ms adds a
  // warning, but if the server answers, this returns false and the login error is reported as
  // well.
  return isExplained || isReached === false || !(isWayKnown && isAnswering);
}
