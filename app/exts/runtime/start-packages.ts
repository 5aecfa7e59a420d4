/**
 * Starts the code of the extensions at the right time. Those that belong to the client start with
 * it. All others have the rights of the user, so they start after the first login.
 */
import { asStop, type Stop } from "@/core/events";
import { getCurrentUser, onUserLogin, onUserLogout } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { onUIReady } from "@/core/ui";
import type { Extension } from "@/exts/base-extension";
import { setExtensionUser } from "@/exts/extension";
import { forEachExtension, getExts } from "@/exts/exts";
import { reloadDevExtension } from "@/exts/manager";
import { loadExtensionAPIs } from "@/exts/register-extension-api";
import { attachExtension, startExtension } from "@/exts/start-extensions";
import { getUserPermissionList, hasSameRights } from "@/exts/vext";
import { callHook } from "./hooks";

/** One after the other, so that the window can respond in between. */
async function startAll(extensions: readonly Extension[]): Promise<void> {
  for (const extension of extensions) {
    // Developers change their packages while the client isn't running.
    if (extension.isDev) {
      await loadExtensionAPIs(extension);
      reloadDevExtension(extension);
    }
    await startExtension(extension);
  }
}

const isInstalled = ({ buildIn, isRemote }: Extension): boolean => !buildIn && !isRemote;

export async function startShippedExtensions(): Promise<void> {
  for (const extension of getExts().filter(({ buildIn }) => buildIn)) {
    await attachExtension(extension);
  }
}

export function followSession(): Stop {
  let isUIReady = false;
  let isStarted = false;
  let rights: ReturnType<typeof getUserPermissionList>;

  const startInstalled = (): void => {
    if (isStarted || !isUIReady || !getCurrentUser()?.isVerified) return;
    isStarted = true;
    void startAll(getExts().filter(isInstalled));
  };

  /** Stops extensions that have had other rights. Returns them. */
  const stopOthers = (): readonly Extension[] => {
    const [before, now] = [rights, getUserPermissionList()];
    rights = now;
    if (before === undefined || now === undefined) return [];
    const changed = getExts().filter(
      (extension) =>
        extension.isModuleLoaded && !extension.buildIn && !hasSameRights(extension, before, now),
    );
    for (const extension of changed) extension.detach();
    return changed;
  };

  const logIn = (user: User): void => {
    setExtensionUser(user);
    const stopped = stopOthers();
    callHook("onUserLogin", () => [user.proxy]);
    void startAll(stopped.filter(({ hot }) => hot));
    startInstalled();
  };

  return asStop(
    onUIReady(() => {
      isUIReady = true;
      forEachExtension((extension) => extension.tryCallModuleMethod("onReady", extension.proxy));
      startInstalled();
    }),
    onUserLogin((user, error) => {
      if (!error) logIn(user);
    }),
    onUserLogout((user, code, reason, unexpected) => {
      callHook("onUserLogout", () => [user.proxy, code, reason, unexpected]);
      // A ping timeout is closed by the client itself, but isn't a logout.
      if (user.isVerified && (unexpected || reason === "PING_TIMEOUT")) return;
      setExtensionUser(null);
    }),
  );
}
