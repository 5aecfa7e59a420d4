/** Lets the router's components work on the window's route: without its query, and through it. */
import { useSyncExternalStore } from "react";
import type { BaseLocationHook } from "wouter";
import {
  formatRoutePath,
  getRoutePath,
  getRoutePathArray,
  onRoutePathChange,
  setRoutePath,
} from "@/core/ui/router";

interface NavigateOptions {
  /** No way back to the route before. */
  readonly replace?: boolean;
}

function subscribe(listener: () => void): () => void {
  const subscription = onRoutePathChange(listener);
  return () => subscription.unsubscribe();
}

/** "/chats/recents/5" for "#/chats/recents/5?from=search". */
function getLocation(): string {
  const segments = getRoutePathArray(getRoutePath());
  return `/${segments.filter((segment) => !segment.startsWith("?")).join("/")}`;
}

function navigate(path: string, { replace = false }: NavigateOptions = {}): void {
  if (replace) globalThis.location.replace(formatRoutePath(path));
  else setRoutePath(path);
}

export const useHashLocation: BaseLocationHook = () => [
  useSyncExternalStore(subscribe, getLocation),
  navigate,
];
useHashLocation.hrefs = formatRoutePath;
