import type { LayerCallback } from "@/components/display";
import type { Chat } from "@/core/im/chat";
import { setActiveChat } from "@/core/im/chat-active-state";
import { chatsStore, fetchChatMembersFromRemote } from "@/core/im/chats-store";
import { inviteMembersToChat } from "@/core/im/im-server/chat-operations";
import { createGroupChat } from "@/core/im/im-ui/prompts";
import { lang } from "@/core/lang";
import { perform } from "@/core/server/perform";
import { CodedError, Codes } from "@/utils/coded-error";
import { oneAtATime } from "@/utils/one-at-a-time";
import { showMembersSelectDialog } from "@/views/common/members-select-dialog";

const chooseMembers = oneAtATime(showMembersSelectDialog);

/**
 * Requests missing members, because the server's chat list doesn't contain those of large groups.
 */
async function fetchMembers({ gid, members }: Chat): Promise<readonly number[]> {
  if (members.size > 0) return [...members];
  const fetched =
    (await chatsStore.tryFetchChatMembers(gid)) ?? (await fetchChatMembersFromRemote(gid));
  const ids = [...fetched];
  if (ids.length === 0) throw new CodedError(Codes.SOCKET_TIMEOUT);
  return ids;
}

async function createGroup(members: readonly number[]): Promise<Chat | undefined> {
  const group = await createGroupChat(members);
  if (group) setActiveChat(group.gid);
  return group;
}

async function invite(chat: Chat, members: readonly number[]): Promise<Chat> {
  const inviting = inviteMembersToChat(chat, members);
  if (!inviting) throw new CodedError("ACTION_NOT_ALLOWED");
  await inviting;
  return chat;
}

/**
 * Lets the user invite members to a chat. Inviting somebody to a one-to-one chat creates a new
 * group.
 *
 * @param extraExcludes members who aren't offered, in addition to those of the chat
 * @param direct send the invitation for one-to-one chats, too, instead of creating a group
 * @returns the chat that contains the invited members
 */
export const showChatInviteDialog = (
  chatOrGid: Chat | string,
  selections: readonly number[] = [],
  extraExcludes: readonly number[] = [],
  direct = false,
  onShown?: LayerCallback | null,
): Promise<Chat | undefined> =>
  perform(async () => {
    const chat = typeof chatOrGid === "string" ? chatsStore.getChat(chatOrGid) : chatOrGid;
    if (!chat) return undefined;
    const present = await fetchMembers(chat);
    const chosen = await chooseMembers(
      {
        selections,
        selectTip: lang.string("chat.invite.selectMembers"),
        excludes: [...present, ...extraExcludes],
        scopes: ["depts"],
      },
      onShown,
    );
    if (!chosen || chosen.length === 0) return undefined;
    return chat.isOne2One && !direct ? createGroup([...present, ...chosen]) : invite(chat, chosen);
  });

export default { show: showChatInviteDialog };
