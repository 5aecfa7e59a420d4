/** Login, reconnection and logout. */
import config from "@/config";
import { initUserDatabase } from "@/core/db";
import { saveWaitingRows } from "@/core/db/write-queue";
import { asStop, type Stop } from "@/core/events";
import { lang } from "@/core/lang";
import { requestAttention, updateNotice } from "@/core/notice";
import {
  createUser,
  emitUserLoginEvent,
  getCurrentUser,
  type LoginInfo,
  onSwapUser,
  setCurrentUser,
  type UserEvents,
} from "@/core/profile";
import type { User } from "@/core/profile/user";
import { forgetSavedKey } from "@/core/profile/user-store";
import { checkClientUpdateInfo } from "@/core/updater";
import platform from "@/platform";
import { CodedError, Codes, type ErrorExtras } from "@/utils/coded-error";
import { isRecord } from "@/utils/is-record";
import { briefForLog } from "@/utils/log-brief";
import { limitTimePromise } from "@/utils/promise";
import { compareVersions } from "@/utils/version";
import { socket } from "./app-socket";
import { scheduleAuthTokenRenew, stopAuthTokenRenew } from "./auth-token";
import { computeVersionSupport, FeatureMinVersions, VersionSupport } from "./feature-versions";
import { getMembersStore } from "./members-link";
import { BackEndUnknown, isKeyInvalid, isKeyRefused, requestServerInfo } from "./server-api";
import { serverHandlers } from "./server-handlers";
import type { SocketMessage } from "./socket-message";

export { getAuthToken, renewAuthToken } from "./auth-token";
export { socket };

/**
 * "simple" reconnects a user after the connection was lost. "silent" only tests whether a login
 * works, without notifying listeners or saving anything.
 */
export type LoginMode = "normal" | "simple" | "silent";

const DEFAULT_TIMEOUT = 30_000;

/** The latest login. A newer login or a logout replaces it and so cancels it. */
let latestLogin: symbol | undefined;

/**
 * Adds the user to the error, for help with the login. The property isn't enumerable because the
 * user contains the key.
 */
function withUser(error: CodedError, user: unknown): CodedError {
  Object.defineProperty(error.extras, "user", { value: user, enumerable: false, writable: true });
  return error;
}

const invalidUser = (message: string, user: unknown, extras: ErrorExtras = {}): CodedError =>
  withUser(new CodedError(Codes.USER_INVALID, message, extras), user);

/** Notifies listeners. An exception in a listener must not affect the login or logout. */
function tell<Kind extends keyof UserEvents>(kind: Kind, ...payload: UserEvents[Kind]): void {
  try {
    emitUserLoginEvent(kind, ...payload);
  } catch (error) {
    console.error(`A listener of the user's ${kind} failed.`, briefForLog(error));
  }
}

/** Throws an error if the server's version is too old or unknown. */
export function checkServerVersion(text: string | undefined): void {
  const version = text?.replace(/^v/i, "") ?? "";
  if (!/^\d/.test(version)) throw new CodedError(Codes.SERVER_VERSION_UNKNOWN);
  const minSupportVersion = FeatureMinVersions.MIN_SUPPORT_VERSION;
  if (compareVersions(version, minSupportVersion) >= 0) return;
  console.warn(
    `The server version '${version}' not support, require the min version '${minSupportVersion}'.`,
  );
  throw new CodedError(Codes.SERVER_VERSION_NOT_SUPPORT, {
    version: config.pkg.displayVersion || config.pkg.version,
    serverVersion: version,
    minSupportVersion,
  });
}

function checkClientVersion(user: User): void {
  const { needUpdateForce, newVersion } = checkClientUpdateInfo(user);
  if (!needUpdateForce) return;
  const { version } = config.pkg;
  throw new CodedError(
    Codes.CLIENT_REQUIRE_UPDATE,
    `The server required a newer version client '${newVersion}', current version is '${version}'.`,
    { version },
  );
}

/** Web pages of the server identify the session by these cookies. */
async function setSessionCookies(user: User): Promise<void> {
  if (!user.isVersionSupport(VersionSupport.sidCookie) || !platform.has("docCookies.set")) return;
  try {
    await platform.call("docCookies.set", user.sidCookieInfo);
    await platform.call("docCookies.set", user.sidCookieInfoWithoutUserId);
    user.sidCookieUpdate = Date.now();
  } catch (error) {
    console.warn("Error when set cookie", briefForLog(error));
  }
}

interface Attempt {
  readonly mode: LoginMode;
  readonly timeout: number;
  /** Throws an error if the user has cancelled the login or another account logs in. */
  check(): void;
}

async function connect(user: User, { mode, timeout, check }: Attempt): Promise<void> {
  const isSilent = mode === "silent";
  await limitTimePromise(requestServerInfo(user), timeout);
  check();
  checkServerVersion(user.serverVersion);
  checkClientVersion(user);
  user.setVersionSupport(computeVersionSupport(user));
  const { MIN_PING_INTERVAL_VERSION } = FeatureMinVersions;
  const answersPings = compareVersions(user.serverVersion ?? "", MIN_PING_INTERVAL_VERSION) >= 0;
  const onClose = (_: unknown, ...close: [number | undefined, string | undefined, boolean]) => {
    updateNotice();
    tell("logout", user, ...close);
  };
  const prepare = async ({ data }: SocketMessage) => {
    check();
    // Open the database under the server's spelling of the account, because later logins use it.
    if (isRecord(data) && data.account) user.updateFromServer({ account: data.account });
    // `initUserDatabase` closes the database of the previous account.
    await saveWaitingRows();
    await initUserDatabase(user.keepIdentify());
    check();
  };
  const pingInterval = !isSilent && answersPings;
  await socket.login(user, { pingInterval, prepare, onClose }, mode === "simple");
  if (isSilent) return;
  await setSessionCookies(user);
  await getMembersStore().loadRecentAccessMembersFromDatabase();
  check();
  // The connection may have been lost since the server accepted the login.
  if (socket.user !== user || !socket.isConnected) throw new CodedError(Codes.SOCKET_CLOSED);
}

function enter(user: User): void {
  user.save();
  getMembersStore().store(user);
  scheduleAuthTokenRenew(user);
  if (config.ui.defaultUser && !config.ui.defaultUser.lock) {
    config.ui.defaultUser = null;
    platform
      .call("buildIn.removeDefaultUser")
      .catch((error) =>
        console.warn("The default login of the installation could not be removed.", error),
      );
  }
}

function fail(user: User, thrown: unknown, isSilent: boolean): CodedError {
  const error = withUser(CodedError.create(thrown), user);
  const { savedAs, authKey } = user;
  user.endLogin(false, isKeyRefused(error));
  if (isKeyInvalid(error) && !isSilent) forgetSavedKey(savedAs, authKey);
  return error;
}

function begin(info: User | LoginInfo, mode: LoginMode): User {
  let user: User;
  try {
    user = createUser(info);
  } catch (error) {
    throw invalidUser("User info is not valid.", info, { error });
  }
  if (user.isLogging) {
    const message = "Last login request not finish, please wait a minute.";
    throw withUser(new CodedError(Codes.BUSY, message), user);
  }
  if (mode === "simple" && user.isUnverified) {
    throw invalidUser("User is not verified before reconnect.", user);
  }
  // Callers without type checks can pass any text, which counts as a normal login.
  if (mode !== "simple" && mode !== "silent") setCurrentUser(user);
  console.collapse("Server.login", "indigoBg", mode, "indigoPale", user.identify, "");
  console.groupEnd();
  user.beginLogin();
  return user;
}

/** Resolves with the logged-in user. Errors have a code with a text for the user. */
export async function login(
  info: User | LoginInfo,
  mode: LoginMode = "normal",
  timeout: number = config.system["http.timeout"] || DEFAULT_TIMEOUT,
): Promise<User> {
  const isSilent = mode === "silent";
  const isReconnect = mode === "simple";
  const user = begin(info, mode);
  if (!isSilent) latestLogin = Symbol("login");
  // Silent logins are cancelled, too. Otherwise they would close the connection of a newer login.
  const countedLogin = latestLogin;
  const check = () => {
    if (latestLogin !== countedLogin) throw new CodedError("USER_CANCELED");
  };
  try {
    await connect(user, { mode, timeout, check });
    user.endLogin(true);
    if (!isSilent) enter(user);
  } catch (thrown) {
    if (thrown instanceof BackEndUnknown) {
      user.endLogin(false, true);
      check();
      return login(thrown.rootLogin, isSilent ? "silent" : "normal", timeout);
    }
    const isOvertaken = latestLogin !== countedLogin;
    const failure = fail(user, thrown, isSilent);
    // A late failure must not end the session of a newer login.
    const error = isOvertaken ? withUser(new CodedError("USER_CANCELED"), user) : failure;
    if (!isSilent) tell("login", user, error, isReconnect);
    throw error;
  }
  if (!isSilent) tell("login", user, null, isReconnect);
  if (isReconnect) tell("reconnect", user);
  return user;
}

/** Logs in the current user again after the connection was lost. */
export async function reconnect(): Promise<User> {
  const user = getCurrentUser();
  if (!user) throw invalidUser("User is not set.", user);
  return user.isOnline ? user : login(user, "simple");
}

/**
 * @param showDisconnected shows the user that the session has ended without a logout of their own
 */
export async function logout(showDisconnected = false): Promise<void> {
  stopAuthTokenRenew();
  latestLogin = undefined;
  const user = getCurrentUser();
  console.collapse("Server.logout", "indigoBg", user?.identify ?? "", "indigoPale");
  console.groupEnd();
  updateNotice();
  // Must come before `markUnverified`: settings are only uploaded while the user is online.
  socket.logout().catch((error: unknown) => {
    console.warn("The server could not be notified of the logout.", briefForLog(error));
  });
  user?.markUnverified();
  if (!showDisconnected) return;
  updateNotice({ tray: { text: lang.string("member.status.disconnect") } });
  requestAttention("critical");
  platform.call("ui.showAndFocusWindow");
}

export const changeUserStatus = (status: string): Promise<boolean> =>
  socket.changeUserStatus(status);

export const changeUserPassword = (password: string): Promise<unknown> =>
  socket.changeUserPassword(password);

export const startServer = (): Stop =>
  asStop(
    socket.setHandlers(serverHandlers),
    // Prevents messages of the previous account from arriving.
    onSwapUser(() => socket.close()),
  );

const server = { login, reconnect, logout, socket, changeUserStatus, changeUserPassword };
export default server;

/** For the developer console. */
Object.assign(globalThis, { $server: server });
