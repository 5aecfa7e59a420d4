import type { Cookie, CookiesGetFilter, CookiesSetDetails } from "electron";

/** The cookie store that all pages of the application share. */
export const docCookies = {
  get: (filter: CookiesGetFilter): Promise<Cookie[]> => shellAPI.cookiesGet(filter),
  set: (details: CookiesSetDetails): Promise<void> => shellAPI.cookiesSet(details),
  remove: (url: string, name: string): Promise<void> => shellAPI.cookiesRemove(url, name),
};
