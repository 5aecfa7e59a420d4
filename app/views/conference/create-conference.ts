import { createJitsiConference, refuseSecondConference } from "@/core/conference/conference-api";
import type { Chat } from "@/core/im/chat";
import { lang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import { showChatMembersSelectDialog } from "@/views/chats/chat-members-select-dialog";

/** Calls the other member of a chat of two, and in a group those whom the user chooses. */
export async function createConferenceProcedures({
  gid,
  isOne2One,
  name = "",
}: Chat): Promise<void> {
  if (refuseSecondConference()) return;
  const me = getCurrentUserID() ?? 0;
  if (isOne2One) {
    const invitee = gid
      .split("&")
      .map(Number)
      .filter((id) => id !== me);
    const subject = lang.format("conference.defaultOne2OneTopic", name);
    await createJitsiConference({ cgid: gid, invitee, subject });
    return;
  }
  const selectTip = lang.string("conference.selectParticipants");
  const options = { excludes: [me], rejectWhenCancel: true, selectTip };
  const invitee = await showChatMembersSelectDialog(gid, options).catch(() => null);
  const subject = lang.format("conference.defaultGroupTopic", name);
  if (invitee) await createJitsiConference({ cgid: gid, invitee, subject });
}
