import type { LayerCallback } from "@/components/display";
import { showToast } from "@/components/messager";
import { getOne2OneChatGid } from "@/core/im/chat-helper";
import { openChatToWrite } from "@/core/im/send-box-bridge";
import { lang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import { oneAtATime } from "@/utils/one-at-a-time";
import { showChatCreateGroupsDialog } from "@/views/chats/chat-create-groups-dialog";
import { showMembersSelectDialog } from "@/views/common/members-select-dialog";

const chooseMembers = oneAtATime(showMembersSelectDialog);

/** Lets the user select colleagues, and opens a chat with one or a new group with several. */
export async function showCreateChatDialog(
  selections: readonly number[] = [],
  onShown?: LayerCallback | null,
): Promise<void> {
  const me = getCurrentUserID();
  const excludes = me ? [me] : [];
  const members = (await chooseMembers({ selections, excludes, scopes: ["depts"] }, onShown)) ?? [];
  const [first] = members;
  if (first === undefined) return;
  if (members.length === 1) {
    openChatToWrite(getOne2OneChatGid(first));
    return;
  }
  try {
    await showChatCreateGroupsDialog(members);
  } catch (error) {
    showToast(lang.error(error), { type: "danger" });
  }
}

export default { show: showCreateChatDialog };
