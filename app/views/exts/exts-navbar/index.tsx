/*
 * Draws the pinned apps as a column of links and puts those that don't fit into a list behind a
 * button. The entries are made anew on each drawing, then split by the measured number of rows.
 * Clicks and right clicks are handled once on the column, which finds the entry by its data
 * attributes. The highlighted id takes a detour through the context that is shared with the rest
 * of the navbar. The list has a state of its own and handles its right clicks itself, because it
 * must stay open beside an entry's menu.
 */
import {
  type KeyboardEvent,
  type MouseEvent,
  memo,
  type RefObject,
  useContext,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from "react";
import Avatar from "@/components/avatar";
import { showContextMenu } from "@/core/context-menu";
import { getAppExt } from "@/exts/exts";
import { openApp } from "@/exts/ui";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useRoutePath from "@/views/common/use-route-path";
import useAppExts from "@/views/exts/use-app-exts";
import { NavbarActiveIDContext } from "@/views/main/navbar-context";
import NavbarItem from "@/views/main/navbar-item";
import { createNavbarEntries, fitEntries, type NavbarEntry } from "./entries";
import "./exts-navbar.css";

/** In pixels. */
const ROW_HEIGHT = 48;
const ICON_SIZE = 30;

export interface ExtsNavbarViewProps {
  moreIcon?: string;
  /** Whether the button "more" is highlighted for an entry behind it. */
  moreBtnActiveCallback?: (entry: NavbarEntry, activeID: string) => boolean;
}

/**
 * A click usually hits an icon or a text inside the link, so the search goes upwards. It gives
 * null for places outside the entries, such as the button "more".
 */
const findEntry = ({ target }: MouseEvent): HTMLElement | null =>
  target instanceof Element ? target.closest<HTMLElement>("[data-app]") : null;

/** The number of rows that fit below the client's own items. */
function useRows(column: RefObject<HTMLElement | null>): number {
  // Until the column is measured, nothing fits. The layout effect measures before the browser
  // paints, so this state isn't seen.
  const [rows, setRows] = useState(0);
  useLayoutEffect(() => {
    const element = column.current;
    if (!element) return undefined;
    const measure = () => setRows(Math.floor(element.clientHeight / ROW_HEIGHT));
    measure();
    const sizes = new ResizeObserver(measure);
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [column]);
  return rows;
}

/** Highlights the item of the apps area if the app has none of its own. */
function useActiveID(entries: readonly NavbarEntry[]): string {
  const { current: route } = useRoutePath();
  const { originNavbarActiveID, finalNavbarActiveID, setFinalNavbarActiveID } =
    useContext(NavbarActiveIDContext);
  const hasEntry = entries.some(({ id }) => id === originNavbarActiveID);
  const isInArea = route.includes("#/exts/app") && !hasEntry;
  const id = isInArea ? "apps" : originNavbarActiveID;
  // Handed over in an effect, because another component's state must not be set while drawing. The
  // returned id comes from the context, so it follows a change one drawing later.
  useEffect(() => setFinalNavbarActiveID?.(id), [id, setFinalNavbarActiveID]);
  return finalNavbarActiveID;
}

function followClick(event: MouseEvent): void {
  const { app: name = "", menu = "" } = findEntry(event)?.dataset ?? {};
  const app = getAppExt(name);
  if (!app) return;
  // Without a route, the window stays as it is.
  if (app.isOpenInBrowser || app.isCustomApp) {
    event.preventDefault();
    openApp(name);
  }
  // Told about each click on an entry of a known app, whether the link or openApp opens it.
  app.tryCallModuleMethod("onAppMenuItemClick", menu);
}

/**
 * A right click outside the entries returns early and keeps the browser's own menu.
 */
function showMenu(event: MouseEvent, onHidden?: () => void): void {
  const { app, menu: menuID } = findEntry(event)?.dataset ?? {};
  if (!app) return;
  event.preventDefault();
  showContextMenu("ext.apps.navbar", { event, app, menuID, options: { onHidden } });
}

interface MoreProps {
  entries: readonly NavbarEntry[];
  icon: string;
  activeID: string;
  active: boolean;
}

/**
 * Other keys have no step, so handleKey leaves them to the browser.
 */
const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowUp: -1 };

/** Button for the entries that don't fit. Their list opens under the pointer and by keyboard. */
function More({ entries, icon, activeID, active }: MoreProps) {
  const [lang] = useLang();
  const [isOpen, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const list = useRef<HTMLDivElement>(null);
  /** An entry's menu is open, which lies beside the list. */
  const hasMenu = useRef(false);
  const items = () => [...(list.current?.querySelectorAll("a") ?? [])];

  const handleKey = (event: KeyboardEvent): void => {
    const step = STEPS[event.key];
    if (event.key === "Escape" && isOpen) {
      // Comes before closing, since the focused link is removed with the list and the focus would
      // be lost.
      button.current?.focus();
      setOpen(false);
    } else if (step && isOpen) {
      const links = items();
      const place = links.findIndex((link) => link.matches(":focus"));
      // Without a focused link, the place is -1. Down then gives 0, the first link, but up would
      // give -2 and skip the last one, so it is set to -1.
      const next = place < 0 && step < 0 ? -1 : place + step;
      // Wraps around at both ends. With three links, down from the last gives 3 % 3 = 0, and up
      // from the first gives -1, which at() counts from the end.
      links.at(next % links.length)?.focus();
    } else return;
    event.preventDefault();
    event.stopPropagation();
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: it only follows what happens inside
    <div
      className="app-navbar-more"
      onMouseEnter={() => setOpen(true)}
      onMouseLeave={() => hasMenu.current || setOpen(false)}
      onBlur={({ currentTarget, relatedTarget }) => {
        // React lets blur bubble, so this also runs when the focus moves between the links, which
        // must not close the list.
        if (!hasMenu.current && !currentTarget.contains(relatedTarget)) setOpen(false);
      }}
      onKeyDown={handleKey}
    >
      <button
        ref={button}
        type="button"
        className={classes("nav-item", { active })}
        aria-label={lang.string("common.more")}
        aria-expanded={isOpen}
        onClick={() => setOpen(!isOpen)}
      >
        <Avatar icon={icon} size={ICON_SIZE} />
      </button>
      {isOpen && (
        // biome-ignore lint/a11y: the links inside take the keys
        <div
          ref={list}
          className="collapse-menu-items"
          onClick={() => {
            // The focused entry disappears with the list.
            button.current?.focus();
            // Takes effect after the event, which goes on to the column, so followClick still
            // finds the clicked entry.
            setOpen(false);
          }}
          onContextMenu={(event) => {
            // The column would otherwise open the menu a second time, without the callback that
            // resets hasMenu.
            event.stopPropagation();
            hasMenu.current = true;
            showMenu(event, () => {
              hasMenu.current = false;
              // While the menu was open, leaving the list was ignored, so nothing else might close
              // it now.
              setOpen(false);
            });
          }}
        >
          {entries.map((entry) => (
            <NavbarItem key={entry.id} active={entry.id === activeID} {...entry} hint="">
              <span className="text">{entry.label || entry.hint}</span>
            </NavbarItem>
          ))}
        </div>
      )}
    </div>
  );
}

/** Items of the apps that are pinned on the navbar. */
function ExtsNavbarView({
  moreIcon = "mdi-dots-horizontal-circle-outline",
  moreBtnActiveCallback = ({ id }, activeID) => id === activeID,
}: ExtsNavbarViewProps) {
  const column = useRef<HTMLDivElement>(null);
  const entries = createNavbarEntries(useAppExts());
  const activeID = useActiveID(entries);
  // With seven entries and four rows, three are shown and four go behind the button, which needs
  // the last row.
  const [shown, more] = fitEntries(entries, useRows(column));
  return (
    // biome-ignore lint/a11y: the links inside take the keys
    <div
      ref={column}
      id="appNavbarExts"
      onClick={followClick}
      onContextMenu={(event) => showMenu(event)}
    >
      {shown.map((entry) => (
        <NavbarItem key={entry.id} active={entry.id === activeID} {...entry} />
      ))}
      {more.length > 0 && (
        <More
          entries={more}
          icon={moreIcon}
          activeID={activeID}
          active={more.some((entry) => moreBtnActiveCallback(entry, activeID))}
        />
      )}
    </div>
  );
}

/**
 * A new drawing of the parent doesn't reach this view while its props are the same. Apps, route,
 * language and the highlighted id arrive through hooks.
 */
export default memo(ExtsNavbarView);
