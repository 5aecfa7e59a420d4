/** Connects the router's components to the window's route. The query isn't part of the path. */
import { useSyncExternalStore } from "react";
import type { BaseLocationHook } from "wouter";
import {
  formatRoutePath,
  getRoutePath,
  getRoutePathArray,
  onRoutePathChange,
  replaceRoutePath,
  setRoutePath,
} from "@/core/ui/router";

interface NavigateOptions {
  /** Replaces the current entry of the browser history. */
  readonly replace?: boolean;
}

function subscribe(listener: () => void): () => void {
  const subscription = onRoutePathChange(listener);
  return () => subscription.unsubscribe();
}

/** Returns "/chats/recents/5" for "#/chats/recents/5?from=search". */
function getLocation(): string {
  const segments = getRoutePathArray(getRoutePath());
  return `/${segments.filter((segment) => !segment.startsWith("?")).join("/")}`;
}

function navigate(path: string, { replace = false }: NavigateOptions = {}): void {
  if (replace) replaceRoutePath(path);
  else setRoutePath(path);
}

export const useHashLocation: BaseLocationHook = () => [
  useSyncExternalStore(subscribe, getLocation),
  navigate,
];
useHashLocation.hrefs = formatRoutePath;
