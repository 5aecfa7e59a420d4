/*
 * Shows the groups as a paged table whose rows can be opened, renamed, merged or archived. The
 * `PagedList` comes from the parent and outlives this component, while `PagedTable` does the
 * loading, searching and paging. Buttons and the context menu call the operations of
 * `group-menus`, which don't touch the rows themselves. The rows change only when one of the
 * events in `CHANGES` makes the list refresh, and a successful merge is turned into such an event
 * here.
 */
import { useCallback, useEffect, useMemo } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import type { TableColumn } from "@/components/table";
import { events } from "@/core/events";
import { GroupManagementEvent } from "@/core/im/im-server/events";
import type { GroupRow } from "@/core/im/im-server/group-administration";
import { lang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { createGroupMenu, type OpenMembers, openMembersOf, renameGroup } from "./group-menus";
import type { PagedList } from "./paged-list";
import PagedTable, { formatDay, formatMoment, MemberCell } from "./paged-table";

/**
 * `groupMerge` is also emitted by this component, from the socket handler below.
 */
const { rename, groupMerge, chatArchive } = GroupManagementEvent;
/**
 * Stays at module level because `PagedTable` uses the array as an effect dependency. A new array
 * on each render would subscribe again and reopen the list every time.
 */
const CHANGES = [rename, groupMerge, chatArchive] as const;

/**
 * Titles are language keys and other texts are looked up inside `render`, so this constant holds
 * no translated text and survives a change of language.
 */
const COLUMNS: readonly TableColumn<GroupRow>[] = [
  { title: "ext.group.id", dataIndex: "id", canSort: true },
  {
    title: "ext.group.groupName",
    dataIndex: "name",
    canSort: true,
    render: ({ name, isArchived }) => (
      <div className="app-group-management-name">
        <span className="text" title={name}>
          {name}
        </span>
        {isArchived && (
          <Icon
            name="mdi-archive-outline"
            role="img"
            title={lang.string("chat.group.archived")}
            aria-label={lang.string("chat.group.archived")}
          />
        )}
      </div>
    ),
  },
  {
    title: "ext.group.publicType",
    dataIndex: "public",
    canSort: true,
    render: (row) => lang.string(row.public ? "ext.group.typePublic" : "ext.group.typePrivate"),
  },
  { title: "ext.group.memberCount", dataIndex: "userCount", canSort: true, align: "center" },
  {
    title: "ext.group.groupOwner",
    dataIndex: "groupOwner",
    canSort: true,
    // `groupOwner` is a member's id. `MemberCell` leaves the cell empty if it is 0.
    render: ({ groupOwner }) => <MemberCell memberID={groupOwner} />,
  },
  {
    title: "ext.group.createdDate",
    dataIndex: "createdDate",
    canSort: true,
    render: ({ createdDate }) => formatDay(createdDate),
  },
  {
    title: "ext.group.lastActiveTime",
    dataIndex: "lastActiveTime",
    canSort: true,
    render: ({ lastActiveTime }) => formatMoment(lastActiveTime),
  },
];

/**
 * A function, unlike the other columns, because its first button needs `openMembers`. The column
 * isn't sortable, having no data of its own.
 */
const createActionColumn = (openMembers: OpenMembers): TableColumn<GroupRow> => ({
  title: "ext.group.action",
  dataIndex: "action",
  render: (row) => (
    <>
      <Button
        className="iconbutton small hint--left"
        icon="mdi-account-multiple"
        data-hint={lang.string("ext.group.memberManagement")}
        onClick={() => openMembersOf(row, openMembers)}
      />
      {!row.isArchived && (
        <Button
          className="iconbutton small hint--left"
          icon="mdi-rename-box"
          data-hint={lang.string("common.rename")}
          onClick={() => renameGroup(row)}
        />
      )}
    </>
  ),
});

export interface GroupTableProps {
  list: PagedList<GroupRow>;
  openMembers: OpenMembers;
}

/** Table with all groups of the company. */
export default function GroupTable({ list, openMembers }: GroupTableProps) {
  // The parent passes a state setter, which React keeps identical between renders, so the columns
  // are built once.
  const columns = useMemo(() => [...COLUMNS, createActionColumn(openMembers)], [openMembers]);
  // Memoized because `PagedTable` removes and registers its context menu again whenever this
  // function changes.
  const createMenu = useCallback(
    (row: GroupRow) => createGroupMenu(row, openMembers),
    [openMembers],
  );
  // The dialog for merging reports refusals itself.
  useEffect(
    () =>
      socket.setHandlers({
        // A successful merge emits `groupMerge`, which is in `CHANGES`, so the list refreshes. A
        // failed one leaves the rows alone.
        chatMerge: ({ isSuccess }) => {
          if (isSuccess) events.emit(groupMerge);
        },
      }),
    [],
  );
  return (
    <PagedTable
      list={list}
      className="app-group-management-groups"
      heading={<h1>{lang.string("exts.group.label")}</h1>}
      columns={columns}
      searchPlaceholder="ext.group.search.placeholder"
      emptyTexts={["ext.group.groupNoDataTip", "ext.group.groupSearchNoDataTip"]}
      changes={CHANGES}
      menuName="ext.extension.groupManagement.group"
      createMenu={createMenu}
    />
  );
}
