import { type RefObject, useLayoutEffect, useRef, useState } from "react";
import Avatar from "@/components/avatar";
import Button from "@/components/button";
import { showContextMenu } from "@/core/context-menu";
import type { OpenedApp } from "@/exts/opened-app";
import { closeApp, getOpenedApps } from "@/exts/ui";
import { classes, scrollIntoView } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import type { AppReport } from ".";
import { readableColor } from "./readable-color";

const COMPACT_ABOVE = 5;
/** In pixels. */
const LONGEST_STEP = 150;
const ICON_SIZE = 20;

interface AppTabProps {
  opened: OpenedApp;
  isShown: boolean;
  report: AppReport | undefined;
  order: number;
  refresh: () => void;
}

function AppTab({ opened, isShown, report, order, refresh }: AppTabProps) {
  const [lang] = useLang();
  const { app, id } = opened;
  const label = report?.title || opened.displayName;
  const hint = app.description ? `【${label}】 - ${app.description}` : label;
  return (
    <div
      id={`ext-nav-item-${id}`}
      className={classes("app-exts-tab", { active: isShown })}
      style={{ zIndex: order }}
    >
      <a
        href={opened.hashRoute}
        title={hint}
        aria-current={isShown ? "page" : undefined}
        draggable={false}
        onContextMenu={(event) => {
          event.preventDefault();
          showContextMenu("ext.openedApp", { openedApp: opened, event, refreshUI: refresh });
        }}
      >
        {report?.isLoading ? (
          <Avatar icon="loading" iconClassName="spin" size={ICON_SIZE} />
        ) : (
          <Avatar
            auto={app.appIcon}
            size={ICON_SIZE}
            {...(isShown && app.appAccentColor && { foreColor: readableColor(app.appAccentColor) })}
          />
        )}
        <span className="text">{label}</span>
      </a>
      {!opened.isFixed && (
        <Button
          className="btn-icon small"
          icon="close"
          title={lang.string("common.close")}
          onClick={() => closeApp(id) === "refresh" && refresh()}
        />
      )}
    </div>
  );
}

/** Returns whether the tabs need more room than they have. */
function useOverflow(strip: RefObject<HTMLElement | null>): boolean {
  const [isOverflowing, setOverflowing] = useState(false);
  useLayoutEffect(() => {
    const element = strip.current;
    if (!element) return undefined;
    const measure = () => setOverflowing(element.scrollWidth > element.clientWidth);
    const sizes = new ResizeObserver(measure);
    const tabs = new MutationObserver(measure);
    sizes.observe(element);
    tabs.observe(element, { childList: true, characterData: true, subtree: true });
    return () => {
      sizes.disconnect();
      tabs.disconnect();
    };
  }, [strip]);
  return isOverflowing;
}

interface AppTabsProps {
  shown: OpenedApp;
  reports: ReadonlyMap<string, AppReport>;
  /** Draws the apps area again. */
  refresh: () => void;
}

/** One tab for each opened app that isn't on the navbar. */
export default function AppTabs({ shown, reports, refresh }: AppTabsProps) {
  const strip = useRef<HTMLElement>(null);
  const isOverflowing = useOverflow(strip);
  const opened = getOpenedApps();
  useLayoutEffect(() => {
    const tab = strip.current?.querySelector(".active");
    scrollIntoView(tab, { behavior: "smooth", checkScrollList: false });
  }, [shown, isOverflowing]);
  const scroll = (direction: 1 | -1): void => {
    const step = Math.min(LONGEST_STEP, Math.floor((strip.current?.clientWidth ?? 0) / 2));
    strip.current?.scrollBy({ left: direction * step, behavior: "smooth" });
  };
  const arrow = (icon: string, direction: 1 | -1) =>
    isOverflowing && (
      // The keyboard scrolls by moving to a tab.
      <Button
        className="btn-icon"
        icon={icon}
        tabIndex={-1}
        aria-hidden
        onClick={() => scroll(direction)}
      />
    );
  return (
    <header
      className={classes("app-exts-header user-app-dragable", {
        "is-compact": opened.length > COMPACT_ABOVE,
        "is-scrolled": isOverflowing,
      })}
    >
      {arrow("chevron-left", -1)}
      <nav
        ref={strip}
        className="app-exts-tabs"
        onWheel={({ deltaY }) => strip.current?.scrollBy({ left: deltaY })}
      >
        {opened.map((app, index) =>
          app.app.pinnedOnMenu ? null : (
            <AppTab
              key={app.id}
              opened={app}
              isShown={app === shown}
              report={reports.get(app.id)}
              order={opened.length - 1 - index}
              refresh={refresh}
            />
          ),
        )}
      </nav>
      {arrow("chevron-right", 1)}
    </header>
  );
}
