/*
 * Shows the members of one group and lets them be removed, promoted, demoted or made owner. It
 * creates its own `PagedList`, which lives as long as the component and starts anew when another
 * group is opened. Each load requests a page of members together with the group's record, and that
 * record replaces the one in the state. Columns, context menu and invitation dialog are derived
 * from this state, so they follow the group after every load. Events about members, admins and
 * ownership make the list refresh.
 */
import { useCallback, useMemo, useState } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import type { TableColumn } from "@/components/table";
import type { Chat } from "@/core/im/chat";
import { GroupManagementEvent } from "@/core/im/im-server/events";
import {
  fetchGroup,
  fetchGroupMembersPage,
  type GroupMemberRow,
} from "@/core/im/im-server/group-administration";
import { lang } from "@/core/lang";
import { classes } from "@/utils/html-helper";
import { showChatInviteDialog } from "@/views/chats/chat-invite-dialog";
import { createGroupMemberMenu, removeMember } from "./group-menus";
import { PagedList } from "./paged-list";
import PagedTable, { formatDay, formatMoment, MemberCell } from "./paged-table";

const { chatMemberChange, setAdmin, changeOwnership } = GroupManagementEvent;
/**
 * Constant for the same reason as in the table of groups: its identity decides whether
 * `PagedTable` subscribes again.
 */
const CHANGES = [chatMemberChange, setAdmin, changeOwnership] as const;

/**
 * The member column keeps "account" as its name within the client, also in the list's `sort`; only
 * the request uses another name.
 */
const COLUMNS: readonly TableColumn<GroupMemberRow>[] = [
  { title: "ext.group.id", dataIndex: "id", canSort: true },
  {
    title: "ext.group.memberName",
    dataIndex: "account",
    canSort: true,
    // Ownership takes precedence. Someone who is both owner and admin gets the owner's label and
    // the icon in its original hue; an admin who isn't the owner gets the same icon with
    // "hue-rotate".
    render: ({ id, isOwner, isAdmin }) => (
      <MemberCell memberID={id}>
        {(isOwner || isAdmin) && (
          <Icon
            name="sprite-member-admin"
            className={classes("icon-sm", { "hue-rotate": !isOwner })}
            role="img"
            aria-label={lang.string(isOwner ? "ext.group.groupOwner" : "chat.role.admin")}
          />
        )}
      </MemberCell>
    ),
  },
  {
    title: "ext.group.joinTime",
    dataIndex: "join",
    canSort: true,
    render: ({ join }) => formatDay(join),
  },
  {
    title: "ext.group.lastSeen",
    dataIndex: "lastSeen",
    canSort: true,
    render: ({ lastSeen }) => formatMoment(lastSeen),
  },
  {
    title: "ext.group.lastPost",
    dataIndex: "lastPost",
    canSort: true,
    render: ({ lastPost }) => formatMoment(lastPost),
  },
];

/**
 * Binds the group into the click handler, so the column has to be created again whenever the
 * group's record changes.
 */
const createActionColumn = (group: Chat): TableColumn<GroupMemberRow> => ({
  title: "ext.group.action",
  dataIndex: "action",
  // The owner can't be removed. The button is disabled and its hint gives the reason, matching the
  // disabled entry in `createGroupMemberMenu`.
  render: (row) => (
    <Button
      className="iconbutton small hint--left"
      icon="mdi-minus-circle"
      disabled={row.isOwner}
      data-hint={lang.string(row.isOwner ? "ext.group.kickOwnerTip" : "chat.kickOffFromGroup")}
      onClick={() => removeMember(group, row)}
    />
  ),
});

export interface MemberTableProps {
  group: Chat;
  close: () => void;
}

/** Table with the members of one group. */
export default function MemberTable({ group: opened, close }: MemberTableProps) {
  /** Updated with each page, so that actions use the server's current record. */
  const [group, setGroup] = useState(opened);
  // `gid` stays the same through all updates, since each new record is fetched by it. That is why
  // the list below can capture it once.
  const { gid, name, isArchived } = group;
  // The initializer runs once, so search, sorting and page survive the renders that `setGroup`
  // causes. `recTotal` is the expected number of members: with 3 members the table reserves 3 rows
  // while the first page loads, with 23 it reserves 10.
  const [list] = useState(
    () =>
      new PagedList<GroupMemberRow>({
        defaultSort: "account_asc",
        recTotal: opened.members.size,
        // "account_asc" is sent as "member_asc", while "join_desc" passes unchanged. The list
        // keeps the original value, so the sorted column can still be recognized by its
        // `dataIndex`.
        async fetch({ sort, ...query }) {
          // The server has its own name for this column.
          const order = sort.replace(/^account_/, "member_");
          // Both requests run at the same time and count as one. If either fails, the load fails
          // and the group's record stays as it was.
          const [page, current] = await Promise.all([
            fetchGroupMembersPage(gid, { ...query, sort: order }),
            fetchGroup(gid),
          ]);
          // Gives a new record even if only the page was of interest, which renews the columns and
          // the menu below but not the list.
          setGroup(current);
          return page;
        },
      }),
  );
  // Depends on `group`, or the remove button would keep acting on the record from an earlier load.
  const columns = useMemo(() => [...COLUMNS, createActionColumn(group)], [group]);
  // A new function makes `useRowMenu` register the menu again with the current group. The list
  // isn't reopened, because its own effect doesn't depend on `createMenu`.
  const createMenu = useCallback(
    (row: GroupMemberRow) => createGroupMemberMenu(row, group),
    [group],
  );
  return (
    <PagedTable
      list={list}
      className="app-group-management-members"
      heading={
        <>
          <Button icon="mdi-arrow-left" label={lang.string("common.back")} onClick={close} />
          <h1 title={name}>
            {lang.string("ext.group.memberManagement")} - {name}
          </h1>
          {isArchived && <span className="label">{lang.string("chat.group.archived")}</span>}
        </>
      }
      actions={
        <Button
          icon="mdi-account-plus"
          label={lang.string("ext.group.addMember")}
          onClick={() => showChatInviteDialog(group, [], [], true)}
        />
      }
      columns={columns}
      searchPlaceholder="ext.group.memberSearch.placeholder"
      emptyTexts={["ext.group.memberSearchNoDataTip", "ext.group.memberSearchNoDataTip"]}
      changes={CHANGES}
      menuName="ext.extension.groupManagement.groupMember"
      createMenu={createMenu}
    />
  );
}
