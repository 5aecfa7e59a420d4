/** Finds the view of an opened app. */
import { type ComponentType, createElement, lazy } from "react";
import ErrorBoundary from "@/components/error-boundary";
import type { AppExtension } from "@/exts/app-extension";
import type { OpenedApp } from "@/exts/opened-app";
import { isRecord } from "@/utils/is-record";

export interface AppViewProps {
  readonly className?: string;
  readonly app: OpenedApp;
  readonly onLoadingChange: (isLoading: boolean) => void;
  /** Returns to the app's name if the title is empty. */
  readonly onPageTitleUpdated: (title: string) => void;
}

/** Views of the client's own apps by id. */
const buildInViews: Readonly<Record<string, ComponentType<AppViewProps>>> = {
  home: lazy(() => import("@/views/exts/home")),
  extensions: lazy(() => import("@/views/exts/extensions")),
  themes: lazy(() => import("@/views/exts/themes")),
  group: lazy(() => import("@/views/exts/group-management")),
  api: lazy(() => import("@/views/exts/api")),
  files: lazy(() => import("@/views/exts/files")),
};

/** Has a header of its own. */
export const WebApp = lazy(() => import("@/views/exts/web-app"));

type OwnView = ComponentType<Omit<AppViewProps, "app"> & { readonly app: object }>;

const isView = (value: unknown): value is OwnView =>
  typeof value === "function" || (isRecord(value) && "$$typeof" in value);

const ownViews = new WeakMap<object, ComponentType<AppViewProps>>();

/**
 * Gives the view of an extension only the restricted view of its opened app. Returns the same
 * component each time, because a new one would lose its state.
 */
function adaptOwnView(View: OwnView): ComponentType<AppViewProps> {
  const adapted =
    ownViews.get(View) ??
    (({ app, ...props }: AppViewProps) =>
      // A view that has failed is only replaced together with its boundary.
      createElement(ErrorBoundary, null, createElement(View, { ...props, app: app.proxy })));
  ownViews.set(View, adapted);
  return adapted;
}

export const isDownloading = ({
  isRemote,
  isRemoteLoaded,
  loadRemoteFailed,
}: AppExtension): boolean => isRemote && !isRemoteLoaded && !loadRemoteFailed;

/** Returns undefined if the app has nothing to show. */
export function findAppView(opened: OpenedApp): ComponentType<AppViewProps> | undefined {
  const { app, id } = opened;
  // The code of other extensions waits for a restart.
  const ownView = app.isModuleLoaded ? app.MainView : undefined;
  if (isView(ownView)) return adaptOwnView(ownView);
  if (app.buildIn && Object.hasOwn(buildInViews, id)) return buildInViews[id];
  return opened.directUrl && !isDownloading(app) ? WebApp : undefined;
}
