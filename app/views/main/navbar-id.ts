import { getRoutePathArray } from "@/core/ui/router";
import { decodeSegment } from "@/exts/ui/app-route";

/** Returns the id of the navbar item for a route. Pinned apps have an item of their own. */
export function getNavbarID(route: string, hasApps: boolean): string {
  const [section = "", kind, segment = "", menu] = getRoutePathArray(route);
  if (section !== "exts" || !hasApps) return section;
  const app = decodeSegment(segment);
  if (kind !== "app" || !app || app === "home") return "apps";
  return menu === undefined ? app : `${app}/${menu}`;
}
