import { getRoutePathArray } from "@/core/ui/router";

/** The navbar item that a route belongs to; an app has one of its own when it is pinned there. */
export function getNavbarID(route: string, hasApps: boolean): string {
  const [section = "", kind, app, menu] = getRoutePathArray(route);
  if (section !== "exts" || !hasApps) return section;
  if (kind !== "app" || !app || app === "home") return "apps";
  return menu === undefined ? app : `${app}/${menu}`;
}
