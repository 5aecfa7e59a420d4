/** Requests the server information over HTTP. This is the first step of a login. */
import config from "@/config";
import { lang } from "@/core/lang";
import type { LoginInfo } from "@/core/profile";
import { moveServer } from "@/core/profile/server-address";
import type { ApiScheme, ClientUpdate, User } from "@/core/profile/user";
import { postJSON } from "@/platform/common/http";
import { CodedError, Codes } from "@/utils/coded-error";
import { createDate, type DateSource } from "@/utils/date-helper";
import { isRecord } from "@/utils/is-record";
import { maskSecrets } from "@/utils/mask-secrets";
import { PERF_MARK } from "@/utils/perf";

type Reply = Readonly<Record<string, unknown>>;

export const QUESTION_HEADERS = {
  "Content-Type": "application/x-www-form-urlencoded; charset=UTF-8",
};

const OWN_REFUSAL = "HTTP_STATUS_405";
/** Errors that would be the same at each of the server's addresses. */
const FINAL_CODES = ["HTTP_STATUS_401", "HTTP_STATUS_402", "HTTP_STATUS_403", OWN_REFUSAL];

/** Reply of servers before 3.0, which don't support this request. */
const TOO_OLD = "map[push:<nil> update:map[]]\n";
const UNKNOWN_BACK_END =
  /Verify authentication credentials error: \[VerifyLogin\] backend server \[.*\] cannot found\. \n/;

/** Version of development builds of the server. They support all features. */
const UNBUILT_VERSION = "krsbuildversion";

const toText = (value: unknown): string | undefined =>
  value === undefined || value === null ? undefined : String(value);

const toBoolean = (value: unknown): boolean =>
  typeof value === "string" ? ["1", "true", "yes"].includes(value) : Boolean(value);

/**
 * Returns the request as a form field. The field isn't URL-encoded, because some servers don't
 * decode it. Characters with a meaning in forms are written as JSON escapes, which all servers can
 * read.
 */
export function writeQuestion(
  { serverName, account, authKeyForServer }: User,
  schemeVersion = "",
): string {
  const question = JSON.stringify({
    method: "sysgetserverinfo",
    params: [serverName, account, authKeyForServer, schemeVersion],
    version: config.pkg.displayVersion || config.pkg.version,
    device: config.system.device || "desktop",
    lang: lang.name ?? config.lang.DEFAULT,
  });
  const writeEscape = (character: string) => `\\u00${character.charCodeAt(0).toString(16)}`;
  return `data=${question.replace(/[%&+;]/g, writeEscape)}`;
}

interface TimedReply {
  readonly reply: Reply;
  /** In milliseconds. */
  readonly duration: number;
}

async function ask(url: string, user: User): Promise<TimedReply> {
  const body = writeQuestion(user);
  const begin = performance.now();
  const reply = await postJSON(url, { headers: QUESTION_HEADERS, body });
  const duration = performance.now() - begin;
  if (!reply || !isRecord(reply)) throw new CodedError(Codes.HTTP_DATA_ERROR, "Empty data.");
  if (!reply.token) {
    const reason = toText(reply.message);
    throw new CodedError(Codes.HTTP_DATA_ERROR, reason || "Server token is empty.", { reason });
  }
  return { reply, duration };
}

function readOffset(serverTime: unknown, duration: number): number {
  const time = createDate(serverTime as DateSource).getTime();
  return Number.isNaN(time) ? 0 : time + Math.floor(duration / 2) - Date.now();
}

/** Copies the reply to the user's record. */
function applyServerInfo(user: User, reply: Reply, duration: number): void {
  const version = toText(reply.version)?.trim();
  const { uploadFileSize, apiScheme, authToken } = reply;
  Object.assign(user, {
    token: String(reply.token),
    socketPort: Number(reply.chatPort) || undefined,
    socketUrl: toText(reply.socketUrl),
    serverVersion: version?.toLowerCase() === UNBUILT_VERSION ? "99.9.9" : version,
    uploadFileSize: uploadFileSize ?? undefined,
    backendType: toText(reply.backend),
    backendURL: toText(reply.backendURL),
    clientUpdate: isRecord(reply.clientUpdate) ? (reply.clientUpdate as ClientUpdate) : undefined,
    company: toText(reply.company),
    permissions: reply.permissions,
    enableClientAES: toBoolean(reply.enableClientAES),
    dismissedGroupLife: reply.dismissedGroupLife,
    serverTimeOffset: readOffset(reply.serverTime, duration),
    conference: isRecord(reply.conference) ? reply.conference : null,
    serverSideIntegration: reply.integration,
  } satisfies { readonly [Name in keyof User]?: unknown });
  if (isRecord(apiScheme)) user.apiScheme = apiScheme as ApiScheme;
  if (typeof authToken === "string") user.setAuthToken(authToken);
  user.setAuthTokenConfig(reply.authTokenLifetime, reply.authTokenAuthWindow);
  if (reply.tokenNeedRenew === true) user.tokenNeedRenew = true;
  for (const name of ["requestType", "requestFix", "stunPort", "iceServers"] as const) {
    if (reply[name] !== undefined) Object.assign(user, { [name]: reply[name] });
  }
}

function parseBody(text: string): Reply | undefined {
  try {
    const value: unknown = JSON.parse(text);
    return isRecord(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** Login to the root of the server, for addresses that contain an unknown back end. */
const createRootLogin = (user: User): LoginInfo => {
  const { serverUrlRoot: server, account, authKey, rememberMe, autoLogin, ldap } = user;
  return { server, account, authKey, rememberMe, autoLogin, ldap };
};

/**
 * Converts the server's reply to an error. Returns undefined if other addresses should still be
 * tried.
 */
function readRefusal(error: CodedError, user: User): CodedError | undefined {
  const { responseText } = error.extras;
  if (typeof responseText !== "string") return undefined;
  if (responseText === TOO_OLD) {
    return new CodedError(Codes.SERVER_VERSION_NOT_SUPPORT, {
      detail: `Server version not supported.\n${"-".repeat(19)}\n`,
      version: config.pkg.version,
      serverVersion: "2.5",
      minSupportVersion: "3.0",
    });
  }
  if (UNKNOWN_BACK_END.test(responseText) && user.serverName) {
    return new BackEndUnknown(createRootLogin(user));
  }
  const body = parseBody(responseText);
  if (!body) {
    // For this status, the server's text is the only explanation. HTML pages come from a proxy and
    // explain nothing.
    const isPage = responseText.trimStart().startsWith("<");
    if (error.code === OWN_REFUSAL && !isPage) error.setExtras({ reason: responseText.trim() });
    return undefined;
  }
  if (!body.message) return error;
  const isTokenRefused = Boolean(body.code) || body.data === "Invalid Token.";
  const code = isTokenRefused ? Codes.INVALID_TOKEN : "SER_ERR";
  const reason = String(body.message);
  return new CodedError(code, reason, { ...error.extras, reason });
}

export const isKeyRefused = ({ code }: CodedError): boolean =>
  code === "HTTP_STATUS_401" || code === Codes.INVALID_TOKEN;

/** Whether the key is worthless. Another server at the same host can't know that. */
export const isKeyInvalid = (error: CodedError): boolean =>
  isKeyRefused(error) && !error.extras.isOtherAddress;

/** Returns the server's time from the headers of a refusal. */
function readServerTime({ extras }: CodedError): number | undefined {
  const { response } = extras;
  const date = response instanceof Response ? response.headers.get("date") : null;
  return Date.parse(date ?? "") || undefined;
}

/**
 * Keys that are created from a login token are only valid for seconds. The system clock may have
 * changed since the last login, so a refused key is created again with the server's time, once.
 */
async function askByServerTime(url: string, user: User): Promise<TimedReply> {
  try {
    return await ask(url, user);
  } catch (thrown) {
    const error = CodedError.create(thrown);
    const serverTime = readServerTime(error);
    const isRefused = isKeyRefused(readRefusal(error, user) ?? error);
    if (!isRefused || !user.hasAuthToken || serverTime === undefined) throw error;
    user.serverTimeOffset = serverTime - Date.now();
    return ask(url, user);
  }
}

/**
 * The server doesn't know the back end in the address. The login is repeated at the server's root.
 */
export class BackEndUnknown extends CodedError {
  readonly #rootLogin: LoginInfo;

  constructor(rootLogin: LoginInfo) {
    super(Codes.BACKEND_SERVER_ERROR);
    this.#rootLogin = rootLogin;
  }

  /** Private, because it contains the key and errors are logged. */
  get rootLogin(): LoginInfo {
    return this.#rootLogin;
  }
}

function describeAttempt({ code, message, detail, stack }: CodedError, index: number): string {
  return [
    `Attempt #${index}:`,
    `    [${code}]${message && message !== `[${code}]` ? ` ${message}` : ""}`,
    ...(detail ? [`Detail: ${detail}`] : []),
    ...(stack ? [`Stack: ${stack}`] : []),
    "",
  ].join("\n");
}

/** Chooses the most helpful error and adds the others to its details. */
function chooseFailure(failures: readonly CodedError[], chosen = failures[0]): CodedError {
  if (!chosen) return new CodedError(Codes.USER_INVALID, "The user has no server address.");
  if (failures.length > 1) {
    chosen.setExtras({
      attempts: failures.filter((failure) => failure !== chosen),
      attemptsDetail: failures
        .map((failure, index) => (failure === chosen ? "" : describeAttempt(failure, index)))
        .filter(Boolean)
        .join("\n"),
    });
  }
  return chosen;
}

const latestRequests = new WeakMap<User, symbol>();

/**
 * Tries the user's possible addresses in order and copies the first valid reply to the user. It
 * continues after the caller's timeout, but stops when there is a newer request for the same user.
 */
export async function requestServerInfo(user: User): Promise<User> {
  const request = Symbol("server information");
  latestRequests.set(user, request);
  PERF_MARK("serverInfoBegin");
  const ownUrl = user.webServerInfoUrl;
  const failures: CodedError[] = [];
  let chosen: CodedError | undefined;
  for (const url of user.possibleServerInfoUrls) {
    try {
      const { reply, duration } = await askByServerTime(url, user);
      if (latestRequests.get(user) !== request) break;
      if (url !== ownUrl && user.server) {
        user.setServer(moveServer(user.server, url));
        user.restoreSaved();
      }
      applyServerInfo(user, reply, duration);
      PERF_MARK("serverInfoEnd", "serverInfoBegin", "serverInfoTime");
      return user;
    } catch (thrown) {
      const error = CodedError.create(thrown);
      chosen = readRefusal(error, user);
      if (!chosen) error.setExtras({ serverInfoUrl: maskSecrets(url) });
      if (FINAL_CODES.includes(error.code)) chosen ??= error;
      if (url !== ownUrl) chosen?.setExtras({ isOtherAddress: true });
      failures.push(chosen ?? error);
      if (chosen || latestRequests.get(user) !== request) break;
    }
  }
  PERF_MARK("serverInfoEndWithError", "serverInfoBegin", "serverInfoTime");
  throw chooseFailure(failures, chosen);
}
