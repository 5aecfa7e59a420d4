/** What a super administrator can do with a group and its members. */
import { showConfirm } from "@/components/modal";
import { confirmWith } from "@/components/modal/actions";
import type { Chat } from "@/core/im/chat";
import {
  addAdmins,
  changeOwnership,
  kickOfMemberFromChat,
  removeAdmins,
  toggleChatArchive,
} from "@/core/im/im-server/chat-operations";
import {
  fetchGroup,
  fetchOpenGroups,
  type GroupMemberRow,
  type GroupRow,
} from "@/core/im/im-server/group-administration";
import type { MenuEntries } from "@/core/im/im-ui/menu-helper";
import { chatRenamePrompt } from "@/core/im/im-ui/prompts";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { perform } from "@/core/server/perform";
import type { LangKey } from "@/lang/zh-cn";
import { CodedError, Codes } from "@/utils/coded-error";
import { oneAtATime } from "@/utils/one-at-a-time";
import { showChatMergeDialog } from "@/views/chats/chat-merge-dialog";

/**
 * Runs an operation on the current record of a group, which may have changed since the row was
 * loaded. Ignores further clicks until then.
 */
const withGroup = (operate: (group: Chat) => unknown): ((row: GroupRow) => Promise<unknown>) =>
  oneAtATime(({ gid }) => perform(async () => operate(await fetchGroup(gid))));

/**
 * The prompt works on the freshly fetched group, not on the table row, so it starts from the
 * current record. Each call of `withGroup` wraps its own function, so a rename in progress holds
 * back other renames, on whichever row, but not archiving or merging.
 */
export const renameGroup = withGroup(chatRenamePrompt);

/**
 * The wanted state is passed explicitly. `createGroupMenu` picks this function or the next from
 * the row's `isArchived`, while the group handed over is the fetched record, so the two can differ
 * when the row is stale.
 */
const archiveGroup = withGroup((group) => toggleChatArchive(group, true));
const unarchiveGroup = withGroup((group) => toggleChatArchive(group, false));

/**
 * The groups to choose from are requested on each click, after the group itself, and the dialog
 * opens only when both requests have succeeded.
 */
const mergeGroup = withGroup(async ({ gid, name }) => {
  showChatMergeDialog(gid, name, null, await fetchOpenGroups());
});

/**
 * Receives the complete `Chat`, which a `GroupRow` is not: the member table reads `members.size`
 * from it before its first page arrives.
 */
export type OpenMembers = (group: Chat) => void;

/**
 * `openMembers` runs only after the fetch has succeeded, so a failed request leaves the table of
 * groups in place.
 */
export const openMembersOf = ({ gid }: GroupRow, openMembers: OpenMembers): Promise<unknown> =>
  perform(async () => openMembers(await fetchGroup(gid)));

/**
 * An archived group gets two entries, members and unarchive; any other group gets four. Both
 * variants of the archive entry share the id "group-archive".
 */
export function createGroupMenu(row: GroupRow, openMembers: OpenMembers): MenuEntries {
  const members = {
    id: "member-management",
    label: lang.string("ext.group.memberManagement"),
    click: () => void openMembersOf(row, openMembers),
  };
  // Renaming and merging are left out for archived groups by returning early. The table's action
  // column hides its rename button by the same test, so change both together.
  if (row.isArchived) {
    const label = lang.string("chat.group.unarchive");
    return [members, { id: "group-archive", label, click: () => void unarchiveGroup(row) }];
  }
  return [
    members,
    {
      id: "group-rename",
      label: lang.string("ext.group.groupRename"),
      click: () => void renameGroup(row),
    },
    {
      id: "merge-group",
      label: lang.string("ext.group.mergeGroup"),
      click: () => void mergeGroup(row),
    },
    {
      id: "group-archive",
      label: lang.string("chat.group.archive"),
      click: () => void archiveGroup(row),
    },
  ];
}

interface MemberAction {
  readonly id: string;
  readonly label: LangKey;
  /** Key of the question, in which the member's name is inserted. */
  readonly question: LangKey;
  /**
   * Needed for every entry of `MEMBER_ACTIONS`: the filter in `createGroupMemberMenu` gets
   * undefined from an action without it and drops that action. `REMOVE` has none because it never
   * passes through the filter.
   */
  readonly isOffered?: (row: GroupMemberRow) => boolean;
  /**
   * Must return or resolve to something truthy on success, because `change` treats a falsy result
   * as a refusal.
   */
  readonly operate: (group: Chat, id: number) => unknown;
}

/**
 * Kept out of `MEMBER_ACTIONS` because it is also run from the button in the table, and because it
 * is shown disabled for the owner instead of being hidden.
 */
const REMOVE: MemberAction = {
  id: "kick-member",
  label: "chat.kickOffFromGroup",
  question: "chat.kickOffFromGroup.confirm",
  // This operation takes an object with the id, whereas the others take the id itself and can be
  // listed directly.
  operate: (group, id) => kickOfMemberFromChat(group, { id }),
};

/**
 * The conditions are evaluated per row. A plain member is offered ownership and the admin role; an
 * admin who isn't the owner is offered ownership and removal of the role; an owner without the
 * admin flag gets none of these.
 */
const MEMBER_ACTIONS: readonly MemberAction[] = [
  {
    id: "chat-transfer",
    label: "ext.group.setOwner",
    question: "ext.group.setOwner.confirm",
    isOffered: ({ isOwner }) => !isOwner,
    operate: changeOwnership,
  },
  {
    id: "chat-remove-admin",
    label: "ext.group.removeGroupAdmin",
    question: "chat.removeAdminForGroup.confirm",
    isOffered: ({ isAdmin }) => isAdmin,
    operate: removeAdmins,
  },
  {
    id: "chat-add-admin",
    label: "ext.group.setGroupAdmin",
    question: "chat.addAdminForGroup.confirm",
    isOffered: ({ isAdmin, isOwner }) => !isAdmin && !isOwner,
    operate: addAdmins,
  },
];

/** Asks for confirmation. The table is updated when the server announces the change. */
const change = ({ label, question, operate }: MemberAction, group: Chat, { id }: GroupMemberRow) =>
  perform(async () => {
    // The member is loaded only for the name in the question, as the operation needs just the id.
    // If there is no such member, the error is thrown before anything is asked or changed.
    const member = await membersStore.asyncGetMember(id);
    if (!member) throw new CodedError(Codes.COMMON_ERROR);
    const text = lang.format(question, member.displayName);
    const isConfirmed = await showConfirm(text, {
      actions: confirmWith(lang.string(label)),
    });
    // Operations without permission return nothing.
    if (isConfirmed && !(await operate(group, id))) throw new CodedError("ACTION_NOT_ALLOWED");
  });

export const removeMember = (group: Chat, row: GroupMemberRow): Promise<unknown> =>
  change(REMOVE, group, row);

export function createGroupMemberMenu(row: GroupMemberRow, group: Chat): MenuEntries {
  // The owner's entry has no `click` and shows the reason as its label, so the menu still explains
  // why removal isn't possible.
  const remove = row.isOwner
    ? { id: REMOVE.id, label: lang.string("ext.group.kickOwnerTip"), disabled: true }
    : {
        id: REMOVE.id,
        label: lang.string(REMOVE.label),
        click: () => void removeMember(group, row),
      };
  const others = MEMBER_ACTIONS.filter(({ isOffered }) => isOffered?.(row));
  return [
    remove,
    ...others.map((action) => ({
      id: action.id,
      label: lang.string(action.label),
      click: () => void change(action, group, row),
    })),
  ];
}
