/*
 * Shows the available apps as a grid of icons, optionally divided into categories with tabs. Every
 * render computes the list anew: search, then removal of apps that shouldn't appear, then
 * grouping. Tabs, counts and grids all derive from this one filtered list, so their numbers agree.
 * The state consists only of the search text and the name of the chosen category. A click opens an
 * app and a right click its context menu.
 */
import { type MouseEvent, useRef, useState } from "react";
import AppAvatar from "@/components/app-avatar";
import Button from "@/components/button";
import replaceable from "@/components/replaceable";
import SearchControl from "@/components/search-control";
import config from "@/config";
import { showContextMenu } from "@/core/context-menu";
import type { AppExtension } from "@/exts/app-extension";
import { getAppExts, searchApps } from "@/exts/exts";
import { type AppCategory, getCategorizedExts, openApp } from "@/exts/ui";
import { classes } from "@/utils/html-helper";
import EmptyNote from "@/views/common/empty-note";
import Routes from "@/views/common/routes";
import useLang from "@/views/common/use-lang";
import FilterTabs from "@/views/exts/filter-tabs";
import useExtensionChanges from "@/views/exts/use-extension-changes";
import useIsShown from "@/views/exts/use-is-shown";
import "@/views/exts/filter-header/filter-header.css";
import "./home.css";

/**
 * A missing description becomes empty text, so the tooltip doesn't contain "undefined". A notice
 * count of 0 is turned into null and passed as no badge.
 */
function AppGrid({ apps }: { apps: readonly AppExtension[] }) {
  return (
    <div className="app-home-grid">
      {apps.map(({ name, displayName, description = "", appIcon, appAccentColor, noticeCount }) => (
        <AppAvatar
          key={name}
          avatar={{
            auto: appIcon,
            skin: { code: appAccentColor ?? name, lightness: 0.4 },
            size: 48,
            iconSize: 28,
          }}
          label={displayName}
          badge={noticeCount || null}
          title={`【${displayName}】${description}`}
          onClick={() => openApp(name)}
          onContextMenu={(event: MouseEvent) => {
            // Keeps the browser's own context menu from appearing along with the app's.
            event.preventDefault();
            showContextMenu("ext.app", { event, app: name });
          }}
        />
      ))}
    </div>
  );
}

/**
 * The label falls back to the name only if it is undefined. A category named "tools" without a
 * label and with 3 apps gives "tools (3)".
 */
const nameOf = ({ name, label = name, list }: AppCategory): string => `${label} (${list.length})`;

/** Launcher for all apps. */
function AppHome({ className }: { className?: string }) {
  const [lang] = useLang();
  const view = useRef<HTMLDivElement>(null);
  const [search, setSearch] = useState("");
  // Holds a name, not the category object, because the categories are built again on each render.
  // The empty name belongs to the tab for all apps.
  const [selectedName, select] = useState("");
  const isShown = useIsShown(view);
  // The condition holds only for extensions that are apps, and only while the launcher is visible.
  useExtensionChanges((extension) => isShown && extension.isApp);
  // An empty search takes the complete list instead of calling `searchApps`.
  const found = search ? searchApps(search) : getAppExts();
  // Applied to search results as well, so fixed, hidden and disabled apps can't be found by
  // searching either.
  const apps = found.filter(({ isFixed, hidden, disabled }) => !isFixed && !hidden && !disabled);
  // Grouping the filtered apps makes each tab count only the matches of the current search.
  // Without the setting, null selects the plain count in the header and a single grid below.
  const categories = config.ui["exts.categories"] ? getCategorizedExts(apps) : null;
  // A search can leave the chosen category without apps and so out of the list. Then nothing is
  // selected and all categories are shown, but `selectedName` is kept, so the choice returns once
  // the category is listed again.
  const selected = categories?.find(({ name }) => name === selectedName);
  // Used only in the header without categories; the tabs carry their own counts.
  const count = search ? "ext.home.findAppsCount.format" : "ext.home.appsCount.format";
  return (
    <div ref={view} className={classes("app-home", className)}>
      <header className="app-filter-header tabs">
        {categories ? (
          <FilterTabs
            tabs={[
              [
                "",
                `${lang.string(search ? "exts.home.search" : "exts.home.all")} (${apps.length})`,
              ],
              ...categories.map((category) => [category.name, nameOf(category)] as const),
            ]}
            selected={selected?.name ?? ""}
            onChange={select}
          />
        ) : (
          <span className="muted">{lang.format(count, apps.length)}</span>
        )}
        <SearchControl placeholder={lang.string("common.search")} onSearchChange={setSearch} />
        <Button
          className="btn-icon hint--bottom-left"
          icon="cog-box"
          url={`#${Routes.exts.app.id("extensions/type=app")}`}
          data-hint={lang.string("ext.home.manageInExtensionsApp")}
        />
      </header>
      {apps.length > 0 ? (
        <div className="app-home-list">
          {categories ? (
            (selected ? [selected] : categories).map((category) => (
              <section key={category.name}>
                <h2>{nameOf(category)}</h2>
                <AppGrid apps={category.list} />
              </section>
            ))
          ) : (
            <AppGrid apps={apps} />
          )}
        </div>
      ) : (
        <EmptyNote />
      )}
    </div>
  );
}

export default replaceable("views/exts/AppHome", AppHome);
