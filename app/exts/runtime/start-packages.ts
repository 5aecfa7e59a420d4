/**
 * Starts the code of the extensions at the right time. Those that belong to the client start with
 * it. All others have the rights of the user, so they start after the first login.
 */
import { asStop, type Stop } from "@/core/events";
import { onUserLogin, onUserLogout } from "@/core/profile";
import { onUIReady } from "@/core/ui";
import { Extension } from "@/exts/base-extension";
import { setExtensionUser } from "@/exts/extension";
import { forEachExtension, getExts } from "@/exts/exts";
import { reloadDevExtension } from "@/exts/manager";
import { detachServerExtensions, fetchServerExtensions } from "@/exts/server";
import { attachExtension } from "@/exts/start-extensions";
import { getUserPermissionList, hasSameRights, type PermissionList } from "@/exts/vext";
import { delay } from "@/utils/delay";
import { IdleTaskList } from "@/utils/idle-task-list";
import { callHook } from "./hooks";

/** In milliseconds. */
const LONGEST_WAIT_FOR_IDLE = 2000;

/** One after the other, so that the window can respond in between. */
async function startAll(extensions: readonly Extension[]): Promise<void> {
  for (const extension of extensions) {
    await delay(0);
    // Developers change their packages while the client isn't running.
    if (extension.isDev) reloadDevExtension(extension);
    if (await attachExtension(extension)) extension.catchUp();
  }
}

export async function startShippedExtensions(): Promise<void> {
  for (const extension of getExts().filter(({ buildIn }) => buildIn)) {
    await attachExtension(extension);
  }
}

/** Stops the extensions that have other rights with the new permissions of the user. */
function stopWithOtherRights(before: PermissionList, now: PermissionList): void {
  for (const extension of getExts()) {
    if (!extension.isModuleLoaded || extension.buildIn) continue;
    if (!hasSameRights(extension, before, now)) extension.detach();
  }
}

/** Starts and stops extensions with the session of the user. */
export function followSession(): Stop {
  let isUIReady = false;
  let isFirstLogin = true;
  let rights: PermissionList | undefined;
  let account: string | undefined;
  const idleTasks = new IdleTaskList();

  /** Starts what isn't running yet. */
  const startWaiting = (): void => {
    if (!Extension.user) return;
    const waiting = getExts().filter(
      ({ buildIn, disabled, isModuleLoaded, isComplete, hasModule, canStartNow }) =>
        !(buildIn || disabled || isModuleLoaded) &&
        isComplete &&
        (isFirstLogin || (hasModule && canStartNow)),
    );
    isFirstLogin = false;
    void startAll(waiting);
    fetchServerExtensions();
  };

  /** Packages need all commands of the client, but the user's chats come first. */
  const start = (): void => {
    idleTasks.cancelAll();
    if (isUIReady) idleTasks.request(startWaiting, { timeout: LONGEST_WAIT_FOR_IDLE });
  };

  return asStop(
    () => idleTasks.cancelAll(),
    onUIReady(() => {
      isUIReady = true;
      forEachExtension((extension) => extension.tryCallModuleMethod("onReady", extension.proxy));
      start();
    }),
    onUserLogin((user, error) => {
      if (error) return;
      setExtensionUser(user);
      if (user.identify !== account)
        for (const extension of getExts()) extension.forgetAccountErrors();
      account = user.identify;
      const now = getUserPermissionList();
      if (rights !== undefined && now !== undefined) stopWithOtherRights(rights, now);
      rights = now;
      callHook("onUserLogin", () => [user.proxy]);
      start();
    }),
    onUserLogout((user, code, reason, unexpected) => {
      callHook("onUserLogout", () => [user.proxy, code, reason, unexpected]);
      // A ping timeout is closed by the client itself, but isn't a logout.
      if (user.isVerified && (unexpected || reason === "PING_TIMEOUT")) return;
      setExtensionUser(null);
      detachServerExtensions();
    }),
  );
}
