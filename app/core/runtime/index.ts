/** Starts the services of a main window's page. */
import config from "@/config";
import "@/core/chathistory-api/fill";
import "@/core/commander/extension-commands";
import "@/core/context-menu/extension-menus";
import { initConferenceUI } from "@/core/conference/conference-ui";
import { type EventSubscriptionId, events } from "@/core/events";
import { initIM } from "@/core/im";
import { initLang } from "@/core/lang";
import { restoreLostAccounts } from "@/core/profile/account-files";
import { markPlatform } from "@/core/ui/browser-window";
import platform from "@/platform";
import { getExtensionRuntime } from "@/utils/extension-runtime";
import "@/utils/log";
import { startServices } from "./services";

declare module "@/core/events" {
  interface EventMap {
    "runtime.ready": [];
  }
}

export const EVENT = { ready: "runtime.ready" } as const;

let isReady = false;

/**
 * Calls back once the services have started. Returns a subscription, or false if they were already
 * running.
 */
export default function onRuntimeReady(callback: () => unknown): EventSubscriptionId | false {
  if (!isReady) return events.once(EVENT.ready, callback);
  callback();
  return false;
}

/** Without its extensions, the client can still be used. */
async function loadExtensions(langLoaded: Promise<void>): Promise<void> {
  try {
    await getExtensionRuntime()?.loadModules?.(langLoaded);
  } catch (error) {
    console.error("The extensions can't be loaded.", error);
  }
}

/** Rejects if a service or a listener of the event fails. */
export async function startRuntime(): Promise<void> {
  markPlatform();
  startServices();
  const langLoaded = initLang();
  await Promise.all([langLoaded, loadExtensions(langLoaded), restoreLostAccounts()]);
  platform.init({ config });
  initIM();
  initConferenceUI();
  isReady = true;
  events.emit(EVENT.ready);
}
