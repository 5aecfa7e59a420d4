/** Invites people to a meeting, either with a message in their chats or with a call. */
import { showToast } from "@/components/messager";
import { conferenceGetByNumber, inviteConference } from "@/core/conference/conference-api";
import { chatsStore } from "@/core/im/chats-store";
import { createShareConferenceMessage } from "@/core/im/im-server/message-builders";
import { sendChatMessage } from "@/core/im/im-server/send-message";
import { lang } from "@/core/lang";
import { isUserOnline } from "@/core/profile";
import { showMembersSelectDialog } from "@/views/common/members-select-dialog";
import { showChatsSelectDialog } from "./chats-select-dialog";

/** @param done called when the invitations are being sent */
export async function showShareConferenceDialog(
  number: string,
  done?: () => unknown,
): Promise<void> {
  const selectTip = lang.string("conference.share.selectTip");
  const gids = await showChatsSelectDialog({ selectTip });
  if (gids.length === 0) return;
  if (!isUserOnline()) {
    // Otherwise, each chat would show a failed invitation.
    showToast(lang.string("chat.message.cannotSendOnOffline"), { type: "danger" });
    return;
  }
  const chats = chatsStore.getChats(gids).flatMap((chat) => chat ?? []);
  const sending = chats.map((chat) =>
    sendChatMessage(createShareConferenceMessage(number, chat), chat),
  );
  done?.();
  const failed = (await Promise.allSettled(sending)).find(({ status }) => status === "rejected");
  if (failed?.status === "rejected") throw failed.reason;
}

/**
 * Calls more people to a running meeting.
 *
 * @param done called when the dialog is closed, even if nobody was selected
 */
export async function showConferenceInviteDialog(
  number: string,
  extraExcludes: readonly number[],
  done?: () => unknown,
): Promise<readonly number[]> {
  const conference = await conferenceGetByNumber(number);
  if (!conference) throw new Error(lang.string("conference.invalidNumber"));
  const chosen = await showMembersSelectDialog({
    id: `${number}-ConferenceInviteDialog`,
    excludes: [...new Set([...conference.participants, ...extraExcludes])],
    selectTip: lang.string("conference.selectParticipants"),
  });
  done?.();
  if (chosen.length > 0) await inviteConference(number, chosen);
  return chosen;
}
