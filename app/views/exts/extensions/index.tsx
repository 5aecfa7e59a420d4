/*
 * Shows the installed extensions as a list that is narrowed by a type and a search text. The type
 * lives in the parameters of the opened app and the text in the state of the component, and both
 * are applied anew whenever it is drawn. The resulting list feeds the restart bar, the count in
 * the heading and the items. A click on an item leads to its details, a right click or its
 * settings button to a context menu.
 */
import { type MouseEvent, useState } from "react";
import Button from "@/components/button";
import useForceUpdate from "@/components/hooks/use-force-update";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import SearchControl from "@/components/search-control";
import { showContextMenu } from "@/core/context-menu";
import { reloadWindow } from "@/core/ui";
import { AppExtension } from "@/exts/app-extension";
import type { Extension } from "@/exts/base-extension";
import { areLocalExtensionsEnabled } from "@/exts/extensions-db";
import { getTypeList, searchExts } from "@/exts/exts";
import { isExtensionType } from "@/exts/package";
import { installExtension, showExtensionDetailDialog } from "@/exts/ui";
import { classes } from "@/utils/html-helper";
import EmptyNote from "@/views/common/empty-note";
import useLang from "@/views/common/use-lang";
import ExtensionListItem from "@/views/exts/extension-list-item";
import FilterHeader from "@/views/exts/filter-header";
import useExtensionChanges from "@/views/exts/use-extension-changes";
import "./extensions.css";

/**
 * Pairs of a type and the key of its label. The empty type stands for all extensions and is also
 * what the view assumes if the app has no parameters.
 */
const TABS = [
  ["", "ext.extensions.all"],
  ["app", "ext.extensions.apps"],
  ["plugin", "ext.extensions.plugins"],
  ["theme", "ext.extensions.themes"],
] as const;

function InstallButtons() {
  const [lang] = useLang();
  return (
    <div className="app-extensions-install">
      <Button
        className="x-outline hint--bottom-left"
        icon="package-variant"
        label={lang.string("ext.extensions.installLocalExtension")}
        data-hint={lang.string("ext.extensions.installLocalExtTip")}
        onClick={() => installExtension()}
      />
      <Button
        className="hint--bottom-left"
        icon="menu"
        data-hint={lang.string("ext.extensions.moreActions")}
        onClick={(event) => showContextMenu("ext.extensionsMenu", { event })}
      />
    </div>
  );
}

/**
 * Counts only within the list it is given, so the number follows the selected type and the search.
 * A plugin that waits for a restart isn't mentioned while only themes are listed.
 */
function RestartBar({ extensions }: { extensions: readonly Extension[] }) {
  const [lang] = useLang();
  const count = extensions.filter(({ needRestart }) => needRestart).length;
  if (count === 0) return null;
  return (
    <div className="app-extensions-restart" role="status">
      <Icon name="alert-outline" />
      <span>{lang.format("ext.extensions.needRestartTip.format", count)}</span>
      <Button
        className="small primary"
        icon="restart"
        label={lang.string("ext.extensions.restart")}
        onClick={reloadWindow}
      />
    </div>
  );
}

function open(extension: Extension, event: MouseEvent<HTMLElement>): void {
  // The click ended the selection of a text to copy.
  const selection = getSelection();
  // Only a selection that starts inside the clicked item keeps the details closed. One elsewhere
  // on the page doesn't, and neither does a missing selection, because contains(null) is false.
  if (!selection?.isCollapsed && event.currentTarget.contains(selection?.anchorNode ?? null))
    return;
  console.collapse("Extension View", "greenBg", extension.displayName, "greenPale");
  console.log("extension", extension);
  console.groupEnd();
  void showExtensionDetailDialog(extension);
}

/**
 * Serves the right click and the settings button. Stopping the event keeps it from click handlers
 * further out, which could open the details as well, and preventing the default keeps the
 * browser's own menu away.
 */
function showMenu(extension: Extension, event: MouseEvent<HTMLElement>): void {
  event.preventDefault();
  event.stopPropagation();
  showContextMenu("ext.extension", { extension, event });
}

export interface AppExtensionsProps {
  /** The opened app. Its parameters contain the selected type. */
  app: { params?: Readonly<Record<string, string>> | undefined };
  className?: string;
}

/** The client hides its own apps from people who can't use them. */
const isOffered = (extension: Extension): boolean =>
  !(extension instanceof AppExtension && extension.buildIn && extension.hidden);

/** All extensions of the client, to install, switch off and uninstall them. */
function AppExtensions({ app, className }: AppExtensionsProps) {
  const [lang] = useLang();
  const [search, setSearch] = useState("");
  // A link to this app can change the type while it is open.
  const { type = "" } = app.params ?? {};
  // React doesn't notice a change of the app's parameters, so choosing a type has to ask for
  // drawing.
  const { forceUpdate } = useForceUpdate();
  // The lists below are read from the registered extensions on each drawing. This draws the view
  // again when those change, for example during a download.
  useExtensionChanges();

  const chooseType = (chosen: string) => {
    // Replaces all parameters, so others that a link has set are dropped. As the app keeps the
    // object, the choice outlives this component.
    app.params = { type: chosen };
    forceUpdate();
  };
  // The filter comes after both ways to get the list, so a search doesn't reveal hidden apps of
  // the client either, and the count in the heading leaves them out. It keeps the order of the
  // search results.
  const extensions = (search ? searchExts(search, type) : getTypeList(type)).filter(isOffered);
  // The second part is false if the type isn't one of an extension, and is removed before joining,
  // so no dash is left over. A search among plugins with two results gives "搜索结果 - 插件 (2)".
  const heading = [
    lang.string(search ? "ext.extensions.searchResult" : "ext.extensions.installed"),
    isExtensionType(type) && lang.string(`ext.type.${type}`),
  ];
  return (
    <div className={classes("app-extensions", className)}>
      <FilterHeader tabs={TABS} type={type} onChange={chooseType}>
        <SearchControl placeholder={lang.string("common.search")} onSearchChange={setSearch} />
        {areLocalExtensionsEnabled() && <InstallButtons />}
      </FilterHeader>
      <RestartBar extensions={extensions} />
      <h2>
        {heading.filter(Boolean).join(" - ")} ({extensions.length})
      </h2>
      {extensions.length > 0 ? (
        <div className="app-extensions-list scrollbar-hover">
          {extensions.map((extension) => (
            <ExtensionListItem
              key={extension.name}
              extension={extension}
              showType={type === ""}
              onClick={(event) => open(extension, event)}
              onContextMenu={(event) => showMenu(extension, event)}
              onSettingBtnClick={(event) => showMenu(extension, event)}
            />
          ))}
        </div>
      ) : (
        <EmptyNote />
      )}
    </div>
  );
}

export default replaceable("views/exts/AppExtensions", AppExtensions);
