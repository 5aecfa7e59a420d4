/*
 * Keeps a page for every opened app and shows at most one of them, the one that the route asks for
 * or the default. The opened apps are held outside React, in `@/exts/ui`, so the components read
 * them while rendering and force an update when they change. After the user is verified, a layout
 * effect lets `followRoute` act on the route, and the section then renders the resulting app. Each
 * app's view reports its title and loading state upwards, where they are collected for the tabs.
 */
import {
  memo,
  type ReactNode,
  Suspense,
  useCallback,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from "react";
import ErrorBoundary from "@/components/error-boundary";
import useForceUpdate from "@/components/hooks/use-force-update";
import replaceable from "@/components/replaceable";
import Spinner from "@/components/spinner";
import { events } from "@/core/events";
import type { OpenedApp } from "@/exts/opened-app";
import { hasServerList } from "@/exts/server";
import { getCurrentOpenedApp, getCurrentOrDefaultOpenedApp, getOpenedApps } from "@/exts/ui";
import { classes } from "@/utils/html-helper";
import { PERF_MARK } from "@/utils/perf";
import useUserVerified from "@/views/common/use-current-user/use-user-verified";
import useLang from "@/views/common/use-lang";
import useRoutePath from "@/views/common/use-route-path";
import type { SectionProps } from "@/views/main/sections";
import AppTabs from "./app-tabs";
import { findAppView, isDownloading, WebApp } from "./app-view";
import { followRoute } from "./follow-route";
import useExtensionChanges from "./use-extension-changes";
import useFocusOnlyShown from "./use-focus-only-shown";
import "./exts.css";

/** What an app's view reports about itself. */
export interface AppReport {
  /**
   * Both fields are optional because a report carries only what has changed; it is merged into the
   * earlier ones.
   */
  readonly isLoading?: boolean;
  readonly title?: string;
}

/**
 * The comparison in `Resting` skips drawing only if the page was hidden before and still is.
 * Showing or hiding draws it once more, and state changes inside the view still take effect, since
 * `memo` covers only updates from the parent.
 */
interface RestingProps {
  isShown: boolean;
  children: ReactNode;
}

/** Doesn't draw its content again while it is hidden. */
const Resting = memo(
  ({ children }: RestingProps) => children,
  (before, { isShown }) => !before.isShown && !isShown,
);

interface AppPageProps {
  opened: OpenedApp;
  isShown: boolean;
  report: (id: string, change: AppReport) => void;
}

function AppPage({ opened, isShown, report }: AppPageProps) {
  const [lang] = useLang();
  const { app, id } = opened;
  // Without a view, the page shows a spinner while the app is being downloaded, and otherwise a
  // note with its id.
  const View = findAppView(opened);
  // This callback and the next stay the same for an app's id, so a view may use them as effect
  // dependencies without running again on each render.
  const setLoading = useCallback((isLoading: boolean) => report(id, { isLoading }), [id, report]);
  const setTitle = useCallback((title: string) => report(id, { title }), [id, report]);
  // A hidden page stays mounted and keeps its state. `inert` takes it out of reach of focus and
  // clicks.
  return (
    <div
      className={classes("app-exts-page dock column", { "is-hidden": !isShown })}
      inert={!isShown}
      style={{ backgroundColor: app.appBackColor }}
    >
      {app.pinnedOnMenu && View !== WebApp && (
        <header className="app-exts-title user-app-dragable">{opened.displayName}</header>
      )}
      <div className="-flex-auto -relative">
        <ErrorBoundary>
          <Suspense fallback={<Spinner className="dock center-content" />}>
            <Resting isShown={isShown}>
              {View ? (
                <View app={opened} onLoadingChange={setLoading} onPageTitleUpdated={setTitle} />
              ) : isDownloading(app) ? (
                <Spinner className="dock center-content" />
              ) : (
                <div className="note dock center-content">
                  {lang.string("exts.appNoView")} ({id})
                </div>
              )}
            </Resting>
          </Suspense>
        </ErrorBoundary>
      </div>
    </div>
  );
}

/**
 * Adapts the events to `useSyncExternalStore`, which expects a function for unsubscribing. It is
 * defined outside the component because a new function on each render would subscribe again.
 */
function subscribeServerList(listener: () => void): () => void {
  const id = events.on("extension.serverList", listener);
  return () => events.off(id);
}

/** Opens the app of the route, and returns the one that is shown. */
function useShownApp(isVerified: boolean): OpenedApp | undefined {
  const { current: route, previous } = useRoutePath();
  const { forceUpdate } = useForceUpdate();
  // Serves as a dependency of the effect below: once the server list is there, the route is
  // followed again, as its app may not have been available before.
  const isListed = useSyncExternalStore(subscribeServerList, hasServerList);
  // A layout effect, so that the forced update happens before the browser paints and the previous
  // app doesn't flash up.
  useLayoutEffect(() => {
    if (!isVerified) return;
    const before = getCurrentOpenedApp();
    // Remembered before `followRoute`, which may give the same `OpenedApp` object other
    // parameters. Reading them from `before` afterwards would compare the object with itself and
    // miss the change.
    const params = before?.params;
    followRoute(previous);
    const now = getCurrentOpenedApp();
    if (now !== before || now?.params !== params) forceUpdate();
  }, [route, isVerified, isListed]);
  // Read on every render instead of being kept in state, which is why the effect has to force an
  // update.
  return getCurrentOrDefaultOpenedApp();
}

/** Section with the opened apps. All of them stay in the page, so that they keep their state. */
function AppsIndex({
  className,
  hidden = false,
}: Partial<Pick<SectionProps, "className" | "hidden">>) {
  const isVerified = useUserVerified();
  const shown = useShownApp(isVerified);
  const [reports, setReports] = useState<ReadonlyMap<string, AppReport>>(new Map());
  const area = useRef<HTMLElement>(null);
  // Passed to the tabs as `refresh`, because changes to the opened apps don't cause a render by
  // themselves.
  const { forceUpdate } = useForceUpdate();
  useExtensionChanges();
  useFocusOnlyShown(area);
  // Builds on the previous map, so reports in quick succession don't overwrite each other. If an
  // app with the title "Docs" reports `isLoading: true`, its entry holds both. A new map is needed
  // for React to notice the change.
  const report = useCallback((id: string, change: AppReport): void => {
    setReports((before) => new Map(before).set(id, { ...before.get(id), ...change }));
  }, []);
  useEffect(() => {
    if (!isVerified) return;
    PERF_MARK("switchToAppsViewEnd", "switchToAppsViewBegin", "switchToAppsViewTime");
  }, [isVerified]);
  // Has to come after all hooks, which React requires to run in the same order on every render.
  if (!isVerified) return null;
  // The key of a page includes `createTime`, so an app that is closed and opened again gets a new
  // page instead of the old one's state. Apps pinned on the menu are shown without the tabs.
  return (
    <section
      ref={area}
      // The attribute `hidden` would take the pages' size, and with it their place.
      className={classes("app-exts dock column", className, { "is-hidden": hidden })}
      inert={hidden}
    >
      {shown && !shown.app.pinnedOnMenu && (
        <AppTabs shown={shown} reports={reports} refresh={forceUpdate} />
      )}
      <div className="-flex-auto -relative">
        {getOpenedApps().map((opened) => (
          <AppPage
            key={`${opened.id} ${opened.createTime}`}
            opened={opened}
            isShown={opened === shown && !hidden}
            report={report}
          />
        ))}
      </div>
    </section>
  );
}

export default replaceable("views/exts/Index", AppsIndex);
