/** Context menus of chats, members and chat lists. */
import type { LayerCallback } from "@/components/display";
import { showConfirm } from "@/components/modal";
import { confirmWith } from "@/components/modal/actions";
import config from "@/config";
import { ChatMenuType } from "@/constants";
import { executeCommand } from "@/core/commander";
import type { MenuContext } from "@/core/context-menu";
import { dialogs } from "@/core/dialogs";
import type { Chat } from "@/core/im/chat";
import type { ChatCategory } from "@/core/im/im-chats";
import {
  addAdmins,
  changeOwnership,
  kickOfMemberFromChat,
  removeAdmins,
  setChatGroupSettings,
  toggleChatArchive,
  toggleChatStar,
  toggleFreezeChat,
  toggleHideChat,
  toggleMuteChat,
} from "@/core/im/im-server/chat-operations";
import { lang } from "@/core/lang";
import { getAllUserConfig, getCurrentUser } from "@/core/profile";
import type { Member } from "@/core/profile/member";
import { VersionSupport } from "@/core/server/feature-versions";
import { perform } from "@/core/server/perform";
import {
  canCopy,
  copyText,
  findChat,
  findMember,
  includeMenu,
  joinMenus,
  type MenuEntries,
} from "./menu-helper";
import {
  chatDismissConfirm,
  chatExitConfirm,
  chatRenamePrompt,
  renameChatCategory,
} from "./prompts";

declare module "@/core/context-menu" {
  interface MenuContext {
    /** The chat list that is currently shown. */
    filterType?: string;
    activeChatId?: string | null;
    menuType?: string;
    viewType?: string;
    /** Heading of a category. */
    group?: Pick<ChatCategory, "id" | "title" | "system">;
    type?: string;
    chatType?: string;
    setChatType?: (type: string) => unknown;
    onClickMultiSelection?: () => unknown;
  }
}

declare module "@/core/commander" {
  interface CommandMap {
    showChatGroupSettingsDialog: [
      chat: Chat | string,
      submit?: typeof setChatGroupSettings,
      callback?: LayerCallback,
    ];
    showChatAvatarSettingsDialog: [chat: Chat | string, callback?: LayerCallback];
    showChatAddCategoryDialog: [chat: Chat | string, callback?: LayerCallback];
  }
}

/** Menu of the button beside the search field. */
export function createAddMenu({ filterType }: MenuContext): MenuEntries {
  const user = getCurrentUser();
  const hasConference = Boolean(user?.conference);
  const canStart = hasConference && user?.isVersionSupport(VersionSupport.jitsiConference);
  return [
    {
      id: "menu-add-chat",
      label: lang.string("chat.menu.createChat"),
      click: () => void perform(() => dialogs.showCreateChatDialog()),
    },
    canStart && {
      id: "menu-create-conference",
      label: lang.string("conference.create"),
      click: () => void perform(() => dialogs.createConferenceProcedures()),
    },
    hasConference && {
      id: "menu-join-conference",
      label: lang.string("conference.joinConference"),
      click: () => void perform(() => dialogs.showDetachedConferenceJoinDialog()),
    },
    canStart && {
      id: "menu-appoint-conference",
      label: lang.string("conference.appointment"),
      click: () => void perform(() => dialogs.showConferenceAppointmentDialog()),
    },
    filterType === "groups" && {
      id: "menu-add-category",
      label: lang.string("chat.menu.addCategory"),
      click: () => void perform(() => dialogs.showAddCategoryDialog()),
    },
  ];
}

async function transferChat(chat: Chat, me: number): Promise<void> {
  const selectTip = lang.string("chat.group.transferTips");
  const owner = await dialogs.showMemberSelectDialog({
    chatGid: chat.gid,
    selectTip,
    excludes: [me],
  });
  if (owner) await changeOwnership(chat, owner);
}

/** Returns a Markdown link. Brackets in the name are escaped. */
const createInvitation = ({ name = "", gid }: Chat): string =>
  `[${name.replace(/[[\]\\]/g, "\\$&")}](krt://confirmJoinPublicChat/${encodeURIComponent(gid)})`;

/** Actions for a chat. */
export function createChatActions(context: MenuContext): MenuEntries {
  const chat = findChat(context);
  const me = getCurrentUser();
  if (!chat || !me) return [];
  const { isArchived, isDismissed, isRobot, star, mute } = chat;
  const isOwner = chat.isOwner(me);
  const canSet = chat.canSetGroupSettings(me) && !isArchived;
  const canArchive = chat.canArchive(me) && me.isVersionSupport(VersionSupport.chatArchive);
  const canMerge = chat.canMerge(me) && me.isVersionSupport(VersionSupport.mergeChats);
  const canTransfer = isOwner && chat.isGroup && !isArchived && !isDismissed;
  return joinMenus(
    [
      !chat.isSystem &&
        !isRobot &&
        !isArchived && {
          id: "chat-star",
          label: lang.string(star ? "chat.toolbar.unstar" : "chat.toolbar.star"),
          click: () => void perform(() => toggleChatStar(chat)),
        },
      !isRobot &&
        !isArchived &&
        !isDismissed && {
          id: "chat-mute",
          label: lang.string(mute ? "chat.toolbar.cancelMute" : "chat.toolbar.mute"),
          click: () => void perform(() => toggleMuteChat(chat)),
        },
      chat.public &&
        !isArchived &&
        canCopy() && {
          id: "chat-invite-link",
          label: lang.string("chat.public.copyInvitation"),
          click: () => copyText(createInvitation(chat)),
        },
      chat.canRename(me) &&
        !isArchived && {
          id: "chat-rename",
          label: lang.string("common.rename"),
          click: () => void perform(() => chatRenamePrompt(chat)),
        },
      canSet && {
        id: "chat-setting-dialog",
        label: lang.string("chat.group.settings"),
        click: () =>
          void perform(() =>
            executeCommand("showChatGroupSettingsDialog", chat, setChatGroupSettings),
          ),
      },
      canSet &&
        me.isVersionSupport(VersionSupport.chatGroupAvatar) && {
          id: "chat-setting-avatar-dialog",
          label: lang.string("chat.group.settings.groupAvatar.change"),
          click: () => void perform(() => executeCommand("showChatAvatarSettingsDialog", chat)),
        },
    ],
    [
      canTransfer && {
        id: "chat-transfer",
        label: lang.string("chat.group.transfer"),
        click: () => void perform(() => transferChat(chat, me.id)),
      },
      canArchive &&
        !isArchived && {
          id: "chat-archive-dialog",
          label: lang.string("chat.group.archive"),
          click: () => void perform(() => dialogs.showChatArchiveDialog(chat)),
        },
      canArchive &&
        isArchived && {
          id: "chat-unarchive",
          label: lang.string("chat.group.unarchive"),
          click: () => void perform(() => toggleChatArchive(chat)),
        },
      chat.canDismiss(me) && {
        id: "chat-dismiss",
        label: lang.string("chat.group.dismiss"),
        click: () => void perform(() => chatDismissConfirm(chat)),
      },
      canMerge &&
        !isArchived && {
          id: "chat-merge",
          label: lang.string("chat.group.merge"),
          click: () => void perform(() => dialogs.showChatMergeDialog(chat.gid, chat.name)),
        },
    ],
    [
      chat.canExit() &&
        !(isArchived && isOwner) && {
          id: "chat-exit",
          label: lang.string("chat.group.exit"),
          click: () => void perform(() => chatExitConfirm(chat, isOwner)),
        },
    ],
  );
}

/** Menu of a chat in a chat list. */
export function createChatMenu(context: MenuContext): MenuEntries {
  const chat = findChat(context);
  if (!chat || chat.isNotInGroup) {
    const gid = typeof context.chat === "string" ? context.chat : chat?.gid;
    const url = `krt://confirmJoinPublicChat/${encodeURIComponent(gid ?? "")}`;
    return gid ? [{ id: "joinPublicGroup", label: lang.string("chat.create.join"), url }] : [];
  }
  // Packages create their items afterwards, from the same context.
  context.chat = chat;
  const { menuType, viewType } = context;
  const isOpen = !chat.isDismissed && !chat.isRobot && !chat.isArchived;
  const hasCategories =
    viewType === "category" && (menuType === "contacts" || menuType === ChatMenuType.groups);
  const own: MenuEntries = [
    isOpen &&
      hasCategories && {
        id: "chat-category",
        label: lang.string("chats.menu.group.add"),
        click: () => void perform(() => executeCommand("showChatAddCategoryDialog", chat)),
      },
    isOpen &&
      chat.hidden && {
        id: "chat-hide",
        label: lang.string("chat.toolbar.cancelHide"),
        click: () => void perform(() => toggleHideChat(chat, false)),
      },
    isOpen &&
      menuType === ChatMenuType.recents && {
        label: lang.string("chat.toolbar.freeze"),
        // Always true, because the open chat stays in the list after it was removed.
        click: () => void perform(() => toggleFreezeChat(chat, true)),
      },
  ];
  const member = chat.theOtherMemberID;
  return joinMenus(
    chat.isOne2One ? includeMenu("member", { ...context, member }) : [],
    [...includeMenu("chat.actions", context), ...own],
    [
      !chat.isArchived &&
        canCopy() && {
          id: "chat-copy-gid",
          label: lang.string("chat.copyChatGID"),
          click: () => copyText(chat.gid),
        },
    ],
  );
}

/** Menu of a message's sender. */
export function createMemberMenu(context: MenuContext): MenuEntries {
  const member = findMember(context);
  const chat = findChat(context);
  const me = getCurrentUser();
  if (!member || !me) return [];
  const isColleague = member.id !== me.id && chat?.isGroupOrSystem;
  const mention = lang.string(
    member.gender === "m" || member.gender === "f" ? `chat.atHim.${member.gender}` : "chat.atHim",
  );
  return joinMenus(includeMenu("member", { ...context, member }), [
    // Read-only chats have no send box for the mention.
    isColleague &&
      !chat.isReadonly(me) && {
        id: "member-mention",
        label: mention,
        url: `krt://mentionMemberInSendbox/${encodeURIComponent(member.id)}`,
      },
    isColleague &&
      !config.ui["chat.denyChatFromMemberProfile"] && {
        id: "chat-active",
        label: lang.string("chat.sendMessage"),
        url: `#/chats/recents/${member.cgid}`,
      },
  ]);
}

const PRONOUNS = { m: "member.him.m", f: "member.him.f" } as const;

const pronounOf = ({ gender }: Member): string =>
  lang.string(gender === "m" || gender === "f" ? PRONOUNS[gender] : "member.him");

/** Creates a menu item that asks for confirmation. The confirm button has the same label. */
function askingItem(id: string, label: string, question: string, operation: () => unknown) {
  const ask = async (): Promise<void> => {
    if (await showConfirm(question, { actions: confirmWith(label) })) await operation();
  };
  return { id, label, click: () => void perform(ask) };
}

/** Menu of a member in a chat's sidebar. */
export function createSidebarMemberMenu(context: MenuContext): MenuEntries {
  const member = findMember(context);
  const chat = findChat(context);
  const me = getCurrentUser();
  if (!member || !chat || !me) return [];
  const { onClickMultiSelection } = context;
  const { displayName: name } = member;
  const canSetAdmins =
    me.isVersionSupport(VersionSupport.chatSetAdmins) &&
    chat.canSetAdmins(me) &&
    member.id !== me.id &&
    !chat.isSystem &&
    !chat.isArchived;
  const isAdmin = chat.isAdmin(member);
  return joinMenus(
    includeMenu("chat.member", { ...context, chat, member }),
    [
      canSetAdmins &&
        isAdmin &&
        askingItem(
          "chat-remove-admin",
          lang.format("chat.removeAdminForGroup", pronounOf(member)),
          lang.format("chat.removeAdminForGroup.confirm", name),
          () => removeAdmins(chat, [member.id]),
        ),
      canSetAdmins &&
        !isAdmin &&
        askingItem(
          "chat-add-admin",
          lang.format("chat.addAdminForGroup", pronounOf(member)),
          lang.format("chat.addAdminForGroup.confirm", name),
          () => addAdmins(chat, [member.id]),
        ),
    ],
    [
      chat.canKickOff(me, member) &&
        askingItem(
          "chat-kickoff",
          lang.string("chat.kickOffFromGroup"),
          lang.format("chat.kickOffFromGroup.confirm", name),
          () => kickOfMemberFromChat(chat, member),
        ),
    ],
    [
      onClickMultiSelection && {
        id: "chat-multi-selection",
        label: lang.string("common.multiSelection"),
        click: () => void onClickMultiSelection(),
      },
    ],
  );
}

function getDefaultCategoryName(type: string): string {
  const settings = getAllUserConfig();
  const name =
    type === "contact"
      ? settings?.contactsDefaultCategoryName
      : settings?.groupsDefaultCategoryName;
  return name || lang.string("chats.menu.group.default");
}

/** Menu of a category's heading. */
export function createCategoryMenu({ group, type = "contact" }: MenuContext): MenuEntries {
  if (!group?.id || group.system) return [];
  const remove = async (): Promise<void> => {
    const tip = lang.format("chats.menu.group.delete.tip.format", getDefaultCategoryName(type));
    const title = lang.format("chats.menu.group.delete.confirm.format", group.title);
    const actions = confirmWith(lang.string("common.delete"));
    if (await showConfirm(tip, { title, actions })) await renameChatCategory(group, type, "");
  };
  return [
    {
      id: "chat-group-rename",
      label: lang.string("chats.menu.group.rename"),
      click: () => void perform(() => renameChatCategory(group, type)),
    },
    {
      id: "chat-group-delete",
      label: lang.string("chats.menu.group.delete"),
      click: () => void perform(remove),
    },
  ];
}

/** Menu for choosing the chat list. */
export const createListsMenu = ({ filterType, activeChatId }: MenuContext): MenuEntries =>
  (["recents", "groups", "private"] as const).map((id) => ({
    id,
    label: lang.string(`chat.menu.${id}`),
    url: `#/chats/${id}${activeChatId ? `/${activeChatId}` : ""}`,
    checked: filterType === id,
  }));

/** Menu for choosing the chats whose history is shown. */
export const createHistoryScopeMenu = ({ chatType, setChatType }: MenuContext): MenuEntries =>
  (["currentChat", "allChats"] as const).map((id) => ({
    id,
    label: lang.string(`chat.menu.${id}`),
    click: () => void setChatType?.(id),
    checked: chatType === id,
  }));
