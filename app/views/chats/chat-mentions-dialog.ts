import type { LayerCallback } from "@/components/display";
import { mentionMemberInSendbox } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { showChatMembersSelectDialog } from "./chat-members-select-dialog";

/** Lets the user choose people, and mentions them in the chat's send box. */
export async function showChatMentionsDialog(
  cgid: string,
  callback?: LayerCallback | null,
): Promise<void> {
  const selectTip = lang.string("chat.selectMentions");
  const members = await showChatMembersSelectDialog(cgid, { selectTip }, callback);
  if (members.length > 0) mentionMemberInSendbox(members, cgid);
}

export default { show: showChatMentionsDialog };
