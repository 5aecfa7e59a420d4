/** Opened apps, and what extensions show outside their own views. */
import type { Stop } from "@/core/events";
import { readAppRoute } from "./app-route";
import { followChanges } from "./follow-changes";
import { addDefaultApp, openAppById } from "./opened-apps";

export {
  installExtension,
  reloadExtension,
  showDevFolder,
  showExtensionDetailDialog,
  tryUninstallExtension,
} from "./actions";
export {
  executeScriptInAppWebview,
  onRequestRedirectInApp,
  requestRedirectInApp,
  setAppBackColor,
  setAppHeaderStyle,
} from "./app-page";
export { type AppRoute, decodeSegment, readAppRoute } from "./app-route";
export { type AppCategory, getCategorizedExts } from "./categories";
export { canEnable, canSwitch } from "./menus";
export {
  sendLocalNotification,
  setBadgeLabel,
  showDesktopNotification,
  updateNoticeBadge,
} from "./notices";
export * from "./opened-apps";
export { canRedirect, isFileOfApp, isOnSiteOfApp } from "./redirects";

/** Colors of the types of extensions. */
export const extTypeColors = { app: "#304ffe", theme: "#f50057", plugin: "#00c853" } as const;

/** Opens the default app, and the app that the page's address names. */
export function initUI(): Stop {
  addDefaultApp();
  const route = readAppRoute();
  if (route) openAppById(route.id, route.params);
  return followChanges();
}
