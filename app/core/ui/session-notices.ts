/** Informs the user about the end of the session, and records which window uses which account. */
import { displayGetRef, displayHide } from "@/components/display";
import { type MessagerAction, showToast } from "@/components/messager";
import config from "@/config";
import { asStop, events, type Stop } from "@/core/events";
import { lang } from "@/core/lang";
import { requestAttention } from "@/core/notice";
import {
  getCurrentUser,
  onUserConfigRequestUpload,
  onUserLogin,
  onUserLogout,
} from "@/core/profile";
import type { User } from "@/core/profile/user";
import { login, reconnect, socket } from "@/core/server";
import platform from "@/platform";
import { CodedError } from "@/utils/coded-error";
import { briefForLog } from "@/utils/log-brief";
import { getStoreItem, setStoreItem } from "@/utils/store";

/** Storage key for the window names of the logged-in accounts. Shared by all windows. */
const LOGINED_USERS = "loginedUsers";
/** Session storage key. It remains after a reload, but not after closing the window. */
const LAST_OPEN_TIME = "lastOpenTime";

const KICK_OFF = /^USER_KICKOFF/;
/** The account was deleted or disabled. */
const FINAL_KICK_OFF = /^USER_KICKOFF_[34]$/;

const SESSION_END = "session-end";

function readLoginedUsers(): Record<string, unknown> {
  const users = getStoreItem(LOGINED_USERS);
  return typeof users === "object" && users !== null ? { ...users } : {};
}

/** Errors are only logged, because full storage must not prevent the start or a login. */
function saveLoginedUsers(users: Readonly<Record<string, unknown>>): void {
  try {
    setStoreItem(LOGINED_USERS, users);
  } catch (error) {
    console.warn("The accounts of the open windows could not be saved.", error);
  }
}

function changeLoginedUsers(change: (users: Record<string, unknown>) => void): void {
  const users = readLoginedUsers();
  change(users);
  saveLoginedUsers(users);
}

/** Shows why the session has ended, until the user closes the message or logs in again. */
export function tellSessionEnd(error: unknown, actions: readonly MessagerAction[] = []): void {
  showToast(lang.error(error), {
    id: SESSION_END,
    rootClassName: "message-kickoff-confirm",
    type: "danger",
    icon: "alert",
    actions,
  });
}

/** Also true for a message that is about to appear. */
export const isSessionEndTold = (): boolean => displayGetRef(SESSION_END) !== undefined;

const isFirstMainWindow = (): boolean => platform.call("ui.isFirstMainWindow");

/** Deletes entries that the previous run has left, for example after a crash. */
function forgetLoginsOfLastStart(): void {
  if (!isFirstMainWindow() || sessionStorage.getItem(LAST_OPEN_TIME)) return;
  saveLoginedUsers({});
  sessionStorage.setItem(LAST_OPEN_TIME, String(Date.now()));
}

function welcome(user: User, error: unknown, isReconnect: boolean): void {
  if (error) return;
  displayHide(SESSION_END);
  if (!isReconnect && config.ui.showDailySignMessage && user.isFirstSignedToday) {
    showToast(lang.string("login.signed"), {
      type: "success",
      icon: "calendar-check",
      autoHide: true,
    });
  }
  changeLoginedUsers((users) => {
    users[user.identify] ??= platform.env.windowName;
  });
}

/** Shown because the account's data will be missing at the next start. */
function tellUnsaved(): void {
  showToast(lang.error("USER_DATA_PATH_DENY"), { type: "danger" });
}

function logInAgain(user: User): void {
  login(user).catch((error: unknown) => {
    console.warn("Logging in again failed.", briefForLog(error));
    // The user has logged in with the form in the meantime.
    if (CodedError.create(error).code !== "USER_CANCELED") tellSessionEnd(error);
  });
}

function tellKickOff(user: User, reason: string): void {
  displayHide();
  const again = { label: lang.string("login.retry"), click: () => logInAgain(user) };
  tellSessionEnd(reason, FINAL_KICK_OFF.test(reason) ? [] : [again]);
  requestAttention("critical");
}

function noteLogout(user: User | undefined, reason = ""): void {
  if (!user) return;
  if (KICK_OFF.test(reason)) tellKickOff(user, reason);
  if (!pageEnvironment.HOT) return;
  changeLoginedUsers((users) => {
    Reflect.deleteProperty(users, user.identify);
  });
}

function comeBack(): void {
  if (!getCurrentUser()?.isVerified || socket.isLogging) return;
  reconnect().catch((error: unknown) =>
    console.warn(
      "The network is available again, but the server can't be reached yet.",
      briefForLog(error),
    ),
  );
}

function uploadSettings(changes: object): void {
  if (Object.keys(changes).length === 0) return;
  socket
    .uploadUserSettings(true)
    .catch((error: unknown) =>
      console.warn("The settings could not be sent and will be sent later.", briefForLog(error)),
    );
}

export function startSessionNotices(): Stop {
  forgetLoginsOfLastStart();
  window.addEventListener("online", comeBack);
  return asStop(
    () => window.removeEventListener("online", comeBack),
    onUserLogin(welcome),
    events.on("user.save.fail", tellUnsaved),
    onUserLogout((user, _code, reason) => noteLogout(user, reason)),
    onUserConfigRequestUpload(uploadSettings),
  );
}
