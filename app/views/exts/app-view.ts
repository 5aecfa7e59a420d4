/** Finds the view of an opened app. */
import { type ComponentType, lazy } from "react";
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

const isView = (value: unknown): value is ComponentType<AppViewProps> =>
  typeof value === "function" || (isRecord(value) && "$$typeof" in value);

/** Returns undefined if the app has nothing to show. */
export function findAppView({ app, id }: OpenedApp): ComponentType<AppViewProps> | undefined {
  // The code of other extensions waits for a restart.
  const ownView = app.isModuleLoaded ? app.MainView : undefined;
  if (isView(ownView)) return ownView;
  return app.buildIn && Object.hasOwn(buildInViews, id) ? buildInViews[id] : undefined;
}
