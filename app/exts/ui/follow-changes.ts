/** Keeps the opened apps in line with the registry of extensions and with the account. */
import { asStop, type Stop } from "@/core/events";
import { onSwapUser } from "@/core/profile";
import { isRoutePathMatch, onRoutePathChange, replaceRoutePath } from "@/core/ui/router";
import { getAppExt, onExtensionChange } from "@/exts/exts";
import { readAppRoute } from "./app-route";
import { followSuperAdmin } from "./group-app";
import { clearNotices } from "./notices";
import {
  closeAllApp,
  closePagesOf,
  getCurrentOpenedApp,
  getOpenedApp,
  getOpenedApps,
} from "./opened-apps";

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

/** Apps stay open while another section of the window is shown. */
function followRoute(): void {
  const opened = getOpenedApp(readAppRoute()?.id ?? "");
  if (opened) clearNotices(opened.app);
}

export const followChanges = (): Stop =>
  asStop(
    onExtensionChange(followExtensions),
    onRoutePathChange(followRoute),
    followAccount(),
    followSuperAdmin(),
  );
