/**
 * Opens links in messages, notices, dialogs and menus, and those that the main process sends.
 * Untrusted links can show something, but not act in the user's name.
 */
import { remoteEvents } from "@/constants/remote-events";
import { type CommandContext, executeCommand, executeCommandLine } from "@/core/commander";
import type { Stop } from "@/core/events";
import { tellFailure } from "@/core/server/perform";
import platform from "@/platform";
import { getExtensionRuntime } from "@/utils/extension-runtime";
import { isWebAddress } from "@/utils/html-helper";
import { briefForLog } from "@/utils/log-brief";
import { maskSecrets } from "@/utils/mask-secrets";
import { isInContent } from "./content-mark";
import { setRoutePath } from "./router";

/** The members of a mouse event that links need. React's events have them, too. */
export type LinkEvent = Pick<
  MouseEvent,
  "clientX" | "clientY" | "target" | "preventDefault" | "stopPropagation"
> & { readonly detail?: number };

declare module "@/core/commander" {
  interface CommandContext {
    /** The link's element. */
    targetElement?: Element | null | undefined;
    event?: LinkEvent | null | undefined;
  }
  interface CommandMap {
    openWebviewDialog: [url: string, options?: object, callback?: unknown];
  }
}

/** Mail addresses and telephone numbers, which are opened by programs of the system. */
const CONTACT = /^(?:mailto|tel):/i;

/** Matches "!name/…", "|name/…", "krt://name/…" and "krt:name/…", and captures the command line. */
export const COMMAND_LINK = /^(?:[!|]|krt:(?:\/\/)?)(.*)$/s;

function run(line: string, context: CommandContext): true {
  executeCommandLine(line, context).then(
    (answer) => {
      const refused = [answer].flat().filter((one) => one instanceof Error);
      if (refused.length > 0)
        console.warn("The command of a link was refused.", maskSecrets(line), ...refused);
    },
    (error: unknown) => {
      console.warn("A link's command failed.", maskSecrets(line), briefForLog(error));
      tellFailure(error);
    },
  );
  return true;
}

/**
 * Opens an address with an extension. Any result except a boolean or a text means that no extension
 * supports it.
 */
function openByExtension(url: string, element: Element | null | undefined): unknown {
  try {
    return getExtensionRuntime()?.getUrlOpener?.(url, element)?.open?.(url);
  } catch (error) {
    console.error("The extension can't open the address.", error);
    return undefined;
  }
}

function openAddress(url: string, context: CommandContext): unknown {
  const answer = openByExtension(url, context.targetElement);
  if (typeof answer === "boolean") return answer;
  if (typeof answer === "string") {
    if (isWebAddress(answer)) return openUrlInBrowser(answer);
    return openUrl(answer, context.targetElement, context.event, context);
  }
  openUrlInBrowser(url).catch(console.warn);
  return true;
}

/**
 * Opens an address in the browser, runs its command or shows the menu of a member. Returns
 * undefined for other addresses, such as routes.
 *
 * @param context contains `fromContent` for an untrusted address that has no element
 */
export function openUrl(
  url: string,
  targetElement?: Element | null,
  event?: LinkEvent | null,
  context?: CommandContext | null,
): unknown {
  const fromContent = context?.fromContent || isInContent(targetElement);
  console.collapse("Open Url", "greenBg", maskSecrets(url), "greenPale");
  console.log("context", briefForLog(context));
  console.groupEnd();
  const full: CommandContext = {
    targetElement,
    event,
    ...context,
    ...(fromContent && { fromContent }),
  };
  if (isWebAddress(url)) return openAddress(url, full);
  if (/^file:\/\//i.test(url)) {
    if (!fromContent) return openAddress(url, full);
    console.warn("Untrusted links can't open local files.", url);
    return false;
  }
  if (CONTACT.test(url)) {
    openUrlInBrowser(url).catch(console.warn);
    return true;
  }
  if (url.startsWith("@")) return run(`showContextMenu/member.profile/${url.slice(1)}`, full);
  const [, line] = COMMAND_LINK.exec(url) ?? [];
  if (line !== undefined) return run(line, full);
  return url.startsWith("#") && !url.startsWith("#/") ? true : undefined;
}

export const openUrlInBrowser = (url: string): Promise<unknown> =>
  executeCommand("openUrlInBrowser", url);

/** Opens an address in one of the apps. */
export function openUrlInApp(
  url: string,
  appName: string,
  redirectConfirm?: string | boolean,
): Promise<unknown> {
  const args = [url, String(redirectConfirm ?? "")].map(encodeURIComponent);
  const line = ["openInApp", appName, ...args].join("/");
  return executeCommandLine(line, { appName, url, redirectConfirm });
}

export const openUrlInDialog = (
  url: string,
  options?: Readonly<Record<string, unknown>> | null,
  callback?: unknown,
): Promise<unknown> => executeCommand("openWebviewDialog", url, { ...options, url }, callback);

interface Link {
  readonly element: Element;
  readonly url: string;
  /** The browser opens the link itself by changing the page's route. */
  readonly isRoute: boolean;
}

/** Returns the link that was clicked. */
function findLink(target: EventTarget | null): Link | null {
  const element = target instanceof Element ? target.closest(".app-link, a[href]") : null;
  if (!element) return null;
  const href = element.getAttribute("href");
  // The browser only knows this attribute.
  const isRoute = !element.classList.contains("app-link") && href?.startsWith("#/") === true;
  const url = isRoute ? href : (element.getAttribute("data-url") ?? href);
  return url === null ? null : { element, url, isRoute };
}

/** With a modifier key, the browser would open the link in a new window or save it. */
const hasModifier = ({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent): boolean =>
  altKey || ctrlKey || metaKey || shiftKey;

function followClick(event: MouseEvent): void {
  const link = findLink(event.target);
  if (!link || (link.isRoute && (event.defaultPrevented || !hasModifier(event)))) return;
  // Must come first, so that the page isn't replaced if opening the link fails.
  event.preventDefault();
  if (link.isRoute) {
    setRoutePath(link.url);
    return;
  }
  try {
    openUrl(link.url, link.element, event);
  } catch (error) {
    console.warn("The link can't be opened.", link.url, error);
    tellFailure(error);
  }
}

/** Handles new windows that the page has requested, for example by a middle click on a link. */
const openPushed = (_event: unknown, url: string): void => {
  openUrl(url, null, null, { fromContent: true });
};

/** Handles clicks on links, and links from the main process. */
export function startLinks(): Stop {
  const { EVENT_APP_OPEN_URL } = remoteEvents;
  document.addEventListener("click", followClick);
  if (platform.isDesktop) shellAPI.ipc.on[EVENT_APP_OPEN_URL](openPushed);
  return () => {
    if (platform.isDesktop) shellAPI.ipcOff(EVENT_APP_OPEN_URL, openPushed);
    document.removeEventListener("click", followClick);
  };
}
