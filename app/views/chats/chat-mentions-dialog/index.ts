import type { LayerCallback } from "@/components/display";
import { mentionMemberInSendbox } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { showChatMembersSelectDialog } from "@/views/chats/chat-members-select-dialog";

/** Lets the user select people, and inserts mentions of them into the chat's send box. */
export async function showChatMentionsDialog(
  cgid: string,
  callback?: LayerCallback | null,
): Promise<void> {
  const selectTip = lang.string("chat.selectMentions");
  const members = await showChatMembersSelectDialog(cgid, { selectTip }, callback);
  if (members.length === 0) return;
  // The names of a large group's members may not be loaded yet.
  await membersStore.asyncGetMembers(members);
  mentionMemberInSendbox(members, cgid);
}

export default { show: showChatMentionsDialog };
