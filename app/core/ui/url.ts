/**
 * Follows links: those in messages, notices, dialogs and menus, and those that the main process hands
 * on. What others wrote may show things, never act in the user's name.
 */
import { remoteEvents } from "@/constants/remote-events";
import { type CommandContext, executeCommand, executeCommandLine } from "@/core/commander";
import type { Stop } from "@/core/events";
import platform from "@/platform";
import { getExtensionRuntime } from "@/utils/extension-runtime";
import { isWebAddress } from "@/utils/html-helper";
import { briefForLog } from "@/utils/log-brief";
import { maskSecrets } from "@/utils/mask-secrets";
import { isInContent } from "./content-mark";
import { setRoutePath } from "./router";

/** What following a link needs of a click, the page's own or a component's. */
export type LinkEvent = Pick<
  MouseEvent,
  "clientX" | "clientY" | "target" | "preventDefault" | "stopPropagation"
> & { readonly detail?: number };

declare module "@/core/commander" {
  interface CommandContext {
    /** The element whose link runs the command. */
    targetElement?: Element | null | undefined;
    event?: LinkEvent | null | undefined;
  }
  interface CommandMap {
    openWebviewDialog: [url: string, options?: object, callback?: unknown];
  }
}

/** Who to write to or to call: the system's own programs do that. */
const CONTACT = /^(?:mailto|tel):/i;

/** The command line of "!name/…", "|name/…", "krt://name/…" and "krt:name/…". */
export const COMMAND_LINK = /^(?:[!|]|krt:(?:\/\/)?)(.*)$/s;

function run(line: string, context: CommandContext): true {
  executeCommandLine(line, context).then(
    (answer) => {
      const refused = [answer].flat().filter((one) => one instanceof Error);
      if (refused.length > 0)
        console.warn("A link leads nowhere here.", maskSecrets(line), ...refused);
    },
    (error: unknown) =>
      console.warn("A link's command failed.", maskSecrets(line), briefForLog(error)),
  );
  return true;
}

/** The address at an extension that claims it; anything but an answer means that none does. */
function openByExtension(url: string, element: Element | null | undefined): unknown {
  return getExtensionRuntime()?.getUrlOpener?.(url, element)?.open?.(url);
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
 * Goes where an address leads: the browser, a command, a member's menu. Answers nothing for an address
 * that is none of these, such as a route of the window.
 *
 * @param context `fromContent` for an address that others wrote and that has no element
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
    console.warn("A link that others wrote opens no file of this machine.", url);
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

/** Opens an address inside one of the apps of the apps area. */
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
  /** The browser follows it, by changing the page's route. */
  readonly isRoute: boolean;
}

/** The link that a click is meant for. */
function findLink(target: EventTarget | null): Link | null {
  const element = target instanceof Element ? target.closest(".app-link, a[href]") : null;
  const url = element?.getAttribute("data-url") ?? element?.getAttribute("href") ?? null;
  if (!element || url === null) return null;
  return { element, url, isRoute: !element.classList.contains("app-link") && /^#\//.test(url) };
}

/** With a key held the browser opens a link in a window of its own, or saves it. */
const hasModifier = ({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent): boolean =>
  altKey || ctrlKey || metaKey || shiftKey;

function followClick(event: MouseEvent): void {
  const link = findLink(event.target);
  if (!link || (link.isRoute && (event.defaultPrevented || !hasModifier(event)))) return;
  // First: whatever happens, the page stays.
  event.preventDefault();
  if (link.isRoute) {
    setRoutePath(link.url);
    return;
  }
  try {
    openUrl(link.url, link.element, event);
  } catch (error) {
    console.warn("The link can't be followed.", link.url, error);
  }
}

/** A window that the page was asked to open, for example by a middle click on any link. */
const openPushed = (_event: unknown, url: string): void => {
  openUrl(url, null, null, { fromContent: true });
};

/** Follows clicks on links, and the links that the main process hands on. */
export function startLinks(): Stop {
  const { EVENT_APP_OPEN_URL } = remoteEvents;
  document.addEventListener("click", followClick);
  if (platform.isDesktop) shellAPI.ipc.on[EVENT_APP_OPEN_URL](openPushed);
  return () => {
    if (platform.isDesktop) shellAPI.ipcOff(EVENT_APP_OPEN_URL, openPushed);
    document.removeEventListener("click", followClick);
  };
}
