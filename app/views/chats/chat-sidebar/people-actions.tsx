import Button from "@/components/button";
import { showConfirm } from "@/components/modal";
import { confirmWith } from "@/components/modal/actions";
import type { Chat } from "@/core/im/chat";
import { setActiveChat } from "@/core/im/chat-active-state";
import { getOne2OneChatGid } from "@/core/im/chat-helper";
import { batchKickMemberFromChat } from "@/core/im/im-server/chat-operations";
import { createGroupChat } from "@/core/im/im-ui/prompts";
import { openChatToWrite } from "@/core/im/send-box-bridge";
import { lang as texts } from "@/core/lang";
import { perform } from "@/core/server/perform";
import { CodedError } from "@/utils/coded-error";
import { showLate } from "@/views/common/show-late";
import useCurrentUser from "@/views/common/use-current-user";
import useLang from "@/views/common/use-lang";

export interface PeopleActionsProps {
  chat: Chat;
  /** Ids of the selected members. Null while selecting is off. */
  chosen: ReadonlySet<number> | null;
  onEnd: () => void;
}

interface Action {
  readonly name: string;
  readonly icon: string;
  readonly run: () => unknown;
}

/**
 * Returns false if the user doesn't enter a name for the group. The selection is kept in this case.
 */
async function createGroup(ids: readonly number[]): Promise<boolean> {
  const group = await createGroupChat(ids);
  if (group) setActiveChat(group.gid, { menu: "groups" });
  return group !== undefined;
}

/** Returns false if the user cancels. */
async function removeMembers(chat: Chat, ids: readonly number[]): Promise<boolean> {
  const question = texts.string("chat.kickOffFromGroup.confirm.batch");
  const actions = confirmWith(texts.string("chat.sidebar.removeMember"));
  if (!(await showConfirm(question, { actions }))) return false;
  const removing = batchKickMemberFromChat(chat, ids);
  if (!removing) throw new CodedError("ACTION_NOT_ALLOWED");
  await removing;
  return true;
}

/** Actions for the selected members and for the whole group. */
export default function PeopleActions({ chat, chosen, onEnd }: PeopleActionsProps) {
  const [lang] = useLang();
  const [user] = useCurrentUser();
  // Leave out members who have left the group in the meantime.
  const ids = [...(chosen ?? [])].filter((id) => chat.members.has(id));
  const [first] = ids;
  const endAfter = (operation: () => Promise<boolean>) => async (): Promise<void> => {
    if (await perform(operation)) onEnd();
  };
  const openChat = (): void => {
    if (first !== undefined) openChatToWrite(getOne2OneChatGid(first), { menu: "recents" });
  };
  const invite = (): void => {
    onEnd();
    showLate(import("@/views/chats/chat-invite-dialog"), chat);
  };
  const canInvite = user !== null && chat.canInvite(user);
  const canRemove = user !== null && chat.canKickOff(user) && ids.length > 0;
  const actions: readonly (Action | false)[] = [
    ids.length === 1 && { name: "createChat", icon: "message-outline", run: openChat },
    ids.length > 1 && {
      name: "createGroup",
      icon: "account-multiple-plus-outline",
      run: endAfter(() => createGroup(ids)),
    },
    canInvite && { name: "invite", icon: "account-plus-outline", run: invite },
    canRemove && {
      name: "removeMember",
      icon: "account-remove-outline",
      run: endAfter(() => removeMembers(chat, ids)),
    },
    chosen !== null && { name: "cancelSelection", icon: "close", run: onEnd },
  ];
  const shown = actions.filter((action) => action !== false);
  if (shown.length === 0) return null;
  return (
    <div className="app-chat-sidebar-actions">
      {shown.map(({ name, icon, run }) => (
        <Button key={name} icon={icon} label={lang.string(`chat.sidebar.${name}`)} onClick={run} />
      ))}
    </div>
  );
}
