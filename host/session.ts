/** The `session` module: cookies and request rules. */
import type * as Electron from "electron";
import type { Calls } from "./electron-types";
import { engine } from "./engine/engine";
import type { EngineCookie } from "./engine/protocol";
import { expectCopy, findPrefix } from "./guests/session-cookies";
import { WebRequest, webRequest } from "./web-request";

const sameSites = { no_restriction: "None", lax: "Lax", strict: "Strict" } as const;

function describeCookie(cookie: EngineCookie): Electron.Cookie {
  const site = Object.entries(sameSites).find(([, name]) => name === cookie.sameSite);
  return {
    name: cookie.name,
    value: cookie.value,
    domain: cookie.domain,
    hostOnly: !cookie.domain.startsWith("."),
    path: cookie.path,
    secure: cookie.secure,
    httpOnly: cookie.httpOnly,
    session: cookie.session,
    ...(cookie.session ? {} : { expirationDate: cookie.expires }),
    sameSite: (site?.[0] ?? "unspecified") as Electron.Cookie["sameSite"],
  };
}

const belongsTo = (domain: string, host: string): boolean => {
  const bare = domain.replace(/^\./, "");
  return host === bare || (domain.startsWith(".") && host.endsWith(`.${bare}`));
};

function matchesFilter(cookie: Electron.Cookie, filter: Electron.CookiesGetFilter): boolean {
  const { name, domain, path, secure, session, httpOnly, url } = filter;
  const { domain: ownDomain = "", path: ownPath = "/" } = cookie;
  if (name !== undefined && cookie.name !== name) return false;
  if (path !== undefined && ownPath !== path) return false;
  if (secure !== undefined && cookie.secure !== secure) return false;
  if (session !== undefined && cookie.session !== session) return false;
  if (httpOnly !== undefined && cookie.httpOnly !== httpOnly) return false;
  if (domain !== undefined) {
    const bare = ownDomain.replace(/^\./, "");
    const wanted = domain.replace(/^\./, "");
    if (bare !== wanted && !bare.endsWith(`.${wanted}`)) return false;
  }
  if (url === undefined) return true;
  const { hostname, pathname, protocol } = new URL(url);
  const isBelow = pathname === ownPath || pathname.startsWith(ownPath.replace(/\/?$/, "/"));
  return belongsTo(ownDomain, hostname) && isBelow && (!cookie.secure || protocol === "https:");
}

const cookies = {
  get: async (filter: Electron.CookiesGetFilter): Promise<Electron.Cookie[]> => {
    const { cookies: all } = await engine.browser.send("Storage.getCookies");
    return all.map(describeCookie).filter((cookie) => matchesFilter(cookie, filter));
  },
  set: async (details: Electron.CookiesSetDetails): Promise<void> => {
    const { sameSite, expirationDate, name = "", value = "", domain, ...others } = details;
    const site = sameSite && sameSite !== "unspecified" ? sameSites[sameSite] : undefined;
    await engine.browser.send("Storage.setCookies", {
      cookies: [
        {
          ...others,
          name,
          value,
          // A leading dot extends the cookie to subdomains.
          ...(domain && { domain: `.${domain.replace(/^\./, "")}` }),
          expires: expirationDate,
          sameSite: site,
        },
      ],
    });
  },
  remove: async (url: string, name: string): Promise<void> => {
    // An expired cookie replaces and thereby deletes the existing one.
    for (const { domain, path, secure } of await cookies.get({ url, name }))
      await engine.browser.send("Storage.setCookies", {
        cookies: [{ name, value: "", domain, path, secure, expires: 1 }],
      });
  },
  flushStore: async (): Promise<void> => {},
} satisfies Calls<Pick<Electron.Cookies, "get" | "set" | "remove" | "flushStore">>;

// The browser grants permissions itself, see `engine.ts` and the attributes of frames.
const permissions = {
  setPermissionCheckHandler: () => {},
  setPermissionRequestHandler: () => {},
};

/** A session that only embedded pages use. */
const createSession = (partition: string) => ({
  ...permissions,
  cookies: {
    ...cookies,
    set: async (details: Electron.CookiesSetDetails): Promise<void> => {
      const name = findPrefix(partition) + details.name;
      expectCopy(`${name}=${details.value}`);
      await cookies.set(details);
      await cookies.set({ ...details, name });
    },
  },
  webRequest: new WebRequest(),
});
const sessions = new Map<string, ReturnType<typeof createSession>>();

const partitions = {
  /** Returns the same session each time. */
  fromPartition: (partition: string) => {
    const known = sessions.get(partition) ?? createSession(partition);
    sessions.set(partition, known);
    return known;
  },
} satisfies Calls<Pick<typeof Electron.session, "fromPartition">>;

export const session = {
  defaultSession: { ...permissions, cookies, webRequest },
  ...partitions,
};
