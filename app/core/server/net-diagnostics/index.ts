/** Diagnoses failed logins step by step, from resolving the host name to the server's reply. */
import config from "@/config";
import { lang } from "@/core/lang";
import { createUser, type LoginInfo } from "@/core/profile";
import { User } from "@/core/profile/user";
import { login, socket } from "@/core/server";
import platform from "@/platform";
import { CodedError, Codes } from "@/utils/coded-error";
import { formatDate } from "@/utils/date-helper";
import { checkNetwork } from "./network-checks";
import { type DiagnosisResult, type OnDiagnosisResult, Report } from "./report";

export type { DiagnosisResult, OnDiagnosisResult } from "./report";

const SILENT_LOGIN_LIMIT = 10_000;

/** Only these errors can be caused by the network. All others are replies of the server. */
const NETWORK_CODES: readonly string[] = [Codes.HTTP_REQUEST_FAIL, Codes.COMMON_ERROR];

function describeClient(): string {
  const { os, arch } = platform.env;
  return [
    `log time: ${formatDate(Date.now(), "yyyy-MM-dd hh:mm:ss.SSS")}`,
    `build time: ${config.pkg.buildTime && formatDate(config.pkg.buildTime)}`,
    `platform: ${platform.type}`,
    `os: ${os}`,
    `arch: ${arch}`,
  ].join("\n");
}

/**
 * Tests a login with a copy of the account, so that the account itself doesn't change. Doesn't log
 * out, because that would upload the copy's settings.
 */
async function tryLogin(user: User): Promise<CodedError | null> {
  try {
    await login(new User(user.plain()), "silent", SILENT_LOGIN_LIMIT);
    socket.close(undefined, "close");
    return null;
  } catch (error) {
    return CodedError.create(error);
  }
}

function addLoginError(report: Report, loginError: CodedError): void {
  const { code, time, message, detail, extras } = loginError;
  report.add("error", {
    ...extras,
    code,
    time,
    loginError,
    message: lang.error(loginError),
    detail: detail ? `${message}\n${detail}` : message,
  });
}

function addSummary(report: Report): void {
  const [errorsCount, warningsCount] = [report.count("error"), report.count("warning")];
  if (errorsCount + warningsCount === 0) {
    report.add("success", { message: lang.string("diagnostics.endDiagnoseNetwork") });
    return;
  }
  const counts = { errorsCount, warningsCount };
  const message = lang.format("diagnostics.endDiagnoseNetworkWithErrors", counts);
  report.add(errorsCount > 0 ? "error" : "warning", { ...counts, message });
}

export function diagnoseNetwork(
  info: User | LoginInfo,
  onResult?: OnDiagnosisResult,
): Promise<readonly DiagnosisResult[]>;
export function diagnoseNetwork(
  info: User | LoginInfo,
  loginError?: unknown,
  onResult?: OnDiagnosisResult,
): Promise<readonly DiagnosisResult[]>;
/** @param loginError error of the last login. If it is missing, a login is tested first. */
export async function diagnoseNetwork(
  info: User | LoginInfo,
  errorOrListener?: unknown,
  listener?: OnDiagnosisResult,
): Promise<readonly DiagnosisResult[]> {
  const isListener = typeof errorOrListener === "function";
  const report = new Report(isListener ? (errorOrListener as OnDiagnosisResult) : listener);
  const user = createUser(info);
  const { account, identify, serverUrl: url } = user;
  const facts = { url, account, version: config.pkg.version };
  report.add("info", {
    ...facts,
    server: url,
    user: identify,
    message: lang.format("diagnostics.startingDiagnoseNetwork", facts),
    detail: describeClient(),
  });
  const givenError = !isListener && errorOrListener ? CodedError.create(errorOrListener) : null;
  const loginError = givenError ?? (await tryLogin(user));
  if (loginError) {
    const isExplained =
      NETWORK_CODES.includes(loginError.code) && (await checkNetwork(report, user, loginError));
    if (!isExplained) addLoginError(report, loginError);
  }
  addSummary(report);
  return report.results;
}
