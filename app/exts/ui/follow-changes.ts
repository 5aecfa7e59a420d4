/** Keeps the opened apps in line with the registry of extensions and with the account. */
import { asStop, type Stop } from "@/core/events";
import { onSwapUser } from "@/core/profile";
import { isRoutePathMatch, replaceRoutePath } from "@/core/ui/router";
import { getAppExt, onExtensionChange } from "@/exts/exts";
import { followSuperAdmin } from "./group-app";
import { closeAllApp, closePagesOf, getCurrentOpenedApp, getOpenedApps } from "./opened-apps";

/** Opened apps get new records of updated extensions. Removed and disabled apps are closed. */
function followExtensions(): void {
  for (const opened of getOpenedApps(true)) {
    const app = getAppExt(opened.name);
    if (app && !app.disabled) opened.updateExt(app);
    else closePagesOf(opened.name);
  }
}

/** The next user must not find what the previous one had open. */
function followAccount(): Stop {
  let account: string | undefined;
  return asStop(
    onSwapUser(({ identify }) => {
      const isOther = account !== undefined && account !== identify;
      account = identify;
      if (!isOther) return;
      closeAllApp();
      if (isRoutePathMatch("exts") && !getCurrentOpenedApp()) replaceRoutePath("exts");
    }),
  );
}

export const followChanges = (): Stop =>
  asStop(onExtensionChange(followExtensions), followAccount(), followSuperAdmin());
