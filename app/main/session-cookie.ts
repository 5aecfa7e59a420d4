/**
 * Main windows can have different accounts, but share their cookies, so that each login replaces the
 * session cookie of the others. This module sends every request with the cookie of its window's account.
 * Embedded pages have a session for each account.
 */
import type {
  CookiesSetDetails,
  OnBeforeSendHeadersListenerDetails,
  Session,
  WebContents,
  WebFrameMain,
} from "electron";
import type { TavrixApp } from "./application";
import { needsCookies, OWN_ORIGIN } from "./cross-origin";
import type { AppWindow } from "./windows/app-window";

const NAME = "sid";

type Login = Pick<CookiesSetDetails, "url" | "value">;
type Windows = Pick<TavrixApp, "appWindowMap">;

const logins = new WeakMap<AppWindow, Login>();

const findMainWindow = ({ appWindowMap }: Windows, page: WebContents): AppWindow | undefined =>
  [...appWindowMap.values()].find((window) =>
    [window, ...window.allChildWindows].some(
      ({ nativeWindow }) => nativeWindow?.webContents === page,
    ),
  );

export function rememberLogin(
  windows: Windows,
  page: WebContents,
  cookie: CookiesSetDetails,
): void {
  const window = cookie.name === NAME && findMainWindow(windows, page);
  if (window) logins.set(window, cookie);
}

interface SentRequest
  extends Pick<OnBeforeSendHeadersListenerDetails, "method" | "url" | "requestHeaders"> {
  /** The frame that sends the request; null once it has been removed. */
  frame?: Pick<WebFrameMain, "origin"> | null;
}

/** Returns undefined if the request can be sent as it is. */
export function replaceLogin(
  { method, url, requestHeaders, frame }: SentRequest,
  login: Login,
): Record<string, string> | undefined {
  if (new URL(url).hostname !== new URL(login.url).hostname) return undefined;
  const cookies = requestHeaders.Cookie ? requestHeaders.Cookie.split("; ") : [];
  const others = cookies.filter((cookie) => !cookie.startsWith(`${NAME}=`));
  // To Electron the application's pages are another site, whose requests don't get this cookie.
  // A picture in a message can have any address, but only an upload sends something.
  const isUpload = method === "POST" && needsCookies(url);
  const isMissing = frame?.origin === OWN_ORIGIN && isUpload;
  if (others.length === cookies.length && !isMissing) return undefined;
  return { ...requestHeaders, Cookie: [...others, `${NAME}=${login.value}`].join("; ") };
}

export function sendOwnLogins({ webRequest }: Session, windows: Windows): void {
  webRequest.onBeforeSendHeaders({ urls: ["http://*/*", "https://*/*"] }, (details, callback) => {
    const { webContents } = details;
    const window = webContents && findMainWindow(windows, webContents);
    const login = window && logins.get(window);
    const requestHeaders = login && replaceLogin(details, login);
    callback(requestHeaders ? { requestHeaders } : {});
  });
}
