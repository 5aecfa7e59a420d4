import { createJitsiConference, refuseSecondConference } from "@/core/conference/conference-api";
import type { Chat } from "@/core/im/chat";
import { lang } from "@/core/lang";
import { getCurrentUserID } from "@/core/profile";
import { showChatMembersSelectDialog } from "@/views/chats/chat-members-select-dialog";
import type { ConferenceSettings } from "@/views/conference-app/conference-more-settings";

async function callGroup({ gid, name = "" }: Chat, me: number): Promise<void> {
  let settings: ConferenceSettings = { isPublic: true, isInner: false };
  const invitee = await showChatMembersSelectDialog(gid, {
    excludes: [me],
    rejectWhenCancel: true,
    selectTip: lang.string("conference.selectParticipants"),
    settingsRef(chosen) {
      // The ref is reset to null when the dialog is closed, so keep the last settings.
      if (chosen) settings = chosen;
    },
  }).catch(() => null);
  if (!invitee) return;
  const subject = lang.format("conference.defaultGroupTopic", name);
  const { isPublic, isInner } = settings;
  await createJitsiConference({ cgid: gid, invitee, subject, isPrivate: !isPublic, isInner });
}

/**
 * Calls the other member of a one-to-one chat, or selected members of a group. Opens the meeting
 * form if there is no chat.
 */
export async function createConferenceProcedures(chat?: Chat): Promise<void> {
  if (refuseSecondConference()) return;
  if (!chat) {
    const dialogs = await import("@/views/conference-app/conference-dialogs");
    dialogs.showDetachedConferenceCreateDialog();
    return;
  }
  const { gid, isOne2One, name = "" } = chat;
  const me = getCurrentUserID() ?? 0;
  if (!isOne2One) return callGroup(chat, me);
  const invitee = gid
    .split("&")
    .map(Number)
    .filter((id) => id !== me);
  const subject = lang.format("conference.defaultOne2OneTopic", name);
  await createJitsiConference({ cgid: gid, invitee, subject });
}
