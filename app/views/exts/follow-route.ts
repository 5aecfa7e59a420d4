/** Opens the app that the window's route names. */
import { showToast } from "@/components/messager";
import { lang } from "@/core/lang";
import { getRoutePath, getRoutePathArray, replaceRoutePath } from "@/core/ui/router";
import { getAppExt } from "@/exts/exts";
import { hasServerList } from "@/exts/server";
import {
  type AppRoute,
  getCurrentOpenedApp,
  getCurrentOrDefaultOpenedApp,
  getDefaultOpenedApp,
  isCurrentOpenedApp,
  openAppById,
  readAppRoute,
} from "@/exts/ui";
import { getSearchParam } from "@/utils/html-helper";
import { isSameValue } from "@/utils/same-value";
import Routes from "@/views/common/routes";

const HOME = Routes.exts.app.id("home");

function isShown({ id, params }: AppRoute): boolean {
  if (!isCurrentOpenedApp(id)) return false;
  const shown = getCurrentOpenedApp()?.params ?? {};
  return params === undefined || isSameValue(getSearchParam(null, params), shown);
}

function showMissing(id: string): void {
  replaceRoutePath(getDefaultOpenedApp()?.baseRoutePath ?? HOME);
  showToast(lang.format("exts.appNotFound.format", id), {
    type: "warning",
    position: "center",
    autoHide: true,
  });
}

/** @param previous the route before; null for the first one */
export function followRoute(previous: string | null): void {
  const [section, kind] = getRoutePathArray(getRoutePath());
  if (section !== "exts") return;
  if (!kind) {
    const app = getCurrentOrDefaultOpenedApp()?.app;
    // Pinned apps have navbar items of their own.
    replaceRoutePath(!app || app.pinnedOnMenu ? HOME : app.baseRoutePath);
    return;
  }
  const route = readAppRoute();
  if (!route || isShown(route)) return;
  const isOpened = openAppById(route.id, route.params);
  if (isCurrentOpenedApp(route.id)) return;
  // Apps that open in the browser or by themselves leave the window as it was.
  if (isOpened || getAppExt(route.id)?.disabled === false) {
    replaceRoutePath(previous ?? Routes.exts._);
  }
  // Otherwise the server can still provide it.
  else if (hasServerList()) showMissing(route.id);
}
