import { getRoutePath } from "@/core/ui/router";

export interface AppRoute {
  /** Id of an opened app. */
  readonly id: string;
  readonly params: string | undefined;
}

const APP_ROUTE = /^#\/exts\/app\/([^/?]+)(?:[/?](.+))?$/s;

/** Returns the app that a route shows, or null for other routes. */
export function readAppRoute(route = getRoutePath()): AppRoute | null {
  const [, id, params] = APP_ROUTE.exec(route) ?? [];
  if (!id) return null;
  try {
    return { id: decodeURIComponent(id), params };
  } catch {
    return { id, params };
  }
}
