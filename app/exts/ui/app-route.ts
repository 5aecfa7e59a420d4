import { getRoutePath } from "@/core/ui/router";

export interface AppRoute {
  /** Id of an opened app. */
  readonly id: string;
  readonly params: string | undefined;
}

const APP_ROUTE = /^#\/exts\/app\/([^/?]+)(?:[/?](.+))?$/s;

/** Reverts the escaping of names such as "@company/app". */
export function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    return segment;
  }
}

/** Returns the app that a route shows, or null for other routes. */
export function readAppRoute(route = getRoutePath()): AppRoute | null {
  const [, id, params] = APP_ROUTE.exec(route) ?? [];
  return id ? { id: decodeSegment(id), params } : null;
}
