/*
 * Draws a `PagedList` with search field, sortable table and pager, and ties its loading to whether
 * the view is visible. User actions go to the list's methods; the list loads and notifies its
 * subscribers, and the component renders the new state. While shown, the table also refreshes on
 * the given events and after a reconnection. The helpers for dates and members are shared by the
 * tables that supply the columns.
 */
import { type ReactNode, useEffect, useMemo, useRef, useSyncExternalStore } from "react";
import Button from "@/components/button";
import Pager from "@/components/pager";
import SearchControl from "@/components/search-control";
import Table, { type TableColumn, type TableRow } from "@/components/table";
import {
  addContextMenuCreator,
  removeContextMenuCreator,
  showContextMenu,
} from "@/core/context-menu";
import { type EventMap, events } from "@/core/events";
import type { MenuEntries } from "@/core/im/im-ui/menu-helper";
import type { LangKey } from "@/lang/zh-cn";
import { formatDate } from "@/utils/date-helper";
import EmptyNote from "@/views/common/empty-note";
import MemberAvatar from "@/views/common/member-avatar";
import MemberNameSpan from "@/views/common/member-name-span";
import { showMemberProfileDialog } from "@/views/common/member-profile-dialog";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import useIsShown from "@/views/exts/use-is-shown";
import { handlePageChange, handleSearchChange, PAGE_SIZE, type PagedList } from "./paged-list";

const SEARCH_DELAY = 700;
const AVATAR_SIZE = 20;

/**
 * A time of 0 gives an empty cell and never reaches `formatDate`. The same holds for
 * `formatMoment`.
 */
export const formatDay = (time: number): string => (time ? formatDate(time, "yyyy-MM-dd") : "");
export const formatMoment = (time: number): string => (time ? formatDate(time) : "");

/** Picture and name of a member. A click opens the profile. */
export function MemberCell({ memberID, children }: { memberID: number; children?: ReactNode }) {
  // An id of 0 stands for no member, so there is no button that would open a profile for it.
  if (!memberID) return null;
  return (
    <button
      type="button"
      className="app-group-management-member"
      onClick={() => showMemberProfileDialog(memberID)}
    >
      <MemberAvatar memberID={memberID} size={AVATAR_SIZE} />
      <MemberNameSpan className="text" memberID={memberID} />
      {children}
    </button>
  );
}

/**
 * `list`, `changes` and `createMenu` are effect dependencies here. Callers must keep their
 * identity between renders, or each render repeats the subscriptions.
 */
export interface PagedTableProps<Row extends TableRow> {
  list: PagedList<Row>;
  heading: ReactNode;
  /** Buttons between the search field and the one for reloading. */
  actions?: ReactNode;
  className: string;
  columns: readonly TableColumn<Row>[];
  searchPlaceholder: LangKey;
  /** Text for an empty list and for a search without results. */
  emptyTexts: readonly [empty: LangKey, notFound: LangKey];
  /** Events after which the rows are updated. */
  changes: readonly (keyof EventMap)[];
  /** Name of the rows' context menu. */
  menuName: string;
  createMenu: (row: Row) => MenuEntries;
}

/**
 * Registers the creator of the rows' menu under `name` for as long as the table is mounted. The
 * list is read at the moment of the click, so new rows don't require a new registration.
 */
function useRowMenu<Row>(name: string, create: (row: Row) => MenuEntries, list: PagedList<Row>) {
  useEffect(() => {
    const id = addContextMenuCreator(name, ({ record }) => {
      // Compares by identity. A record that is no longer among the current rows, for example after
      // a reload replaced them, yields undefined instead of a menu for outdated data.
      const row = list.getState().rows?.find((one) => one === record);
      return row && create(row);
    });
    return () => {
      removeContextMenuCreator(id);
    };
  }, [name, create, list]);
}

/** Table with a header, a search field and a pager. */
export default function PagedTable<Row extends TableRow>(props: PagedTableProps<Row>) {
  const { list, heading, actions, className, columns, changes, menuName, createMenu } = props;
  const [lang] = useLang();
  // Works because the list replaces its state object on every change and returns the same one in
  // between. Both methods are arrow functions, so they keep their `this` when passed like this.
  const { pager, search, sort, rows, error, isLoading } = useSyncExternalStore(
    list.subscribe,
    list.getState,
  );
  const view = useRef<HTMLDivElement>(null);
  const isShown = useIsShown(view);
  // On unmounting, `stop` cancels a planned refresh, makes the list ignore the reply to a running
  // request and goes back to the last loaded state. The list may be mounted again later, as the
  // one of the groups is, and then continues from there.
  useEffect(() => () => list.stop(), [list]);
  // Runs each time the view becomes visible or hidden. Events are not followed while it is hidden;
  // `open` makes up for missed ones by updating existing rows, or by loading them if there are
  // none.
  useEffect(() => {
    if (!isShown) return undefined;
    list.open();
    const ids = changes.map((name) => events.on(name, list.refresh));
    return () => events.off(...ids);
  }, [list, changes, isShown]);
  useReconnect(isShown, list.refresh);
  useRowMenu(menuName, createMenu, list);
  // The handler trims the text and the list ignores an unchanged search, so typing only spaces
  // into an empty field causes no request.
  const changeSearch = useMemo(() => handleSearchChange(list.setSearch), [list]);

  const [emptyText, notFoundText] = props.emptyTexts;
  const { pageID, recTotal, pageTotal } = pager;
  // Rows to reserve while loading. With 23 records, page 3 expects 23 - 20 = 3 and page 1 is
  // capped at 10. A new search sets the total to 0, so the result isn't positive and a full page
  // is reserved.
  const expectedRows = recTotal - (pageID - 1) * PAGE_SIZE;
  // A retry keeps the old error in the state while it loads. Without the second condition the note
  // would stay and the loading table would not appear.
  const hasFailed = error !== undefined && !isLoading;
  return (
    <div ref={view} className="app-group-management column">
      <header className="user-app-dragable">
        {heading}
        <SearchControl
          defaultValue={search}
          placeholder={lang.string(props.searchPlaceholder)}
          changeDelay={SEARCH_DELAY}
          onSearchChange={changeSearch}
        />
        {actions}
        <Button
          className="iconbutton hint--bottom-left"
          icon="mdi-autorenew"
          data-hint={lang.string("ext.group.reload")}
          onClick={list.reload}
        />
      </header>
      {hasFailed ? (
        <EmptyNote error={error} reload={list.reload} />
      ) : (
        <div className="app-group-management-rows scrollbar-hover">
          <Table
            className={className}
            columns={columns}
            dataSource={rows}
            loading={isLoading}
            defaultRows={expectedRows > 0 ? Math.min(expectedRows, PAGE_SIZE) : PAGE_SIZE}
            sortedColumn={sort}
            onHeaderClick={list.sortBy}
            onRow={{
              // Opens the menu by the name under which `useRowMenu` has registered its creator,
              // and passes the record that the creator looks up.
              onContextMenu: (event, record) => showContextMenu(menuName, { event, record }),
            }}
            noDataElement={lang.string(search ? notFoundText : emptyText)}
          />
        </div>
      )}
      <footer>
        <Pager
          page={pageID}
          recTotal={recTotal}
          recPerPage={PAGE_SIZE}
          pageTotal={pageTotal}
          pageRecCount={isLoading ? 0 : (rows?.length ?? 0)}
          showFirstLast
          hintClass="hint--top-left"
          onPageChange={handlePageChange(pager, list.setPager)}
        />
      </footer>
    </div>
  );
}
