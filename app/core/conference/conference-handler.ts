/** Handlers for messages from the chat server about meetings. */
import { getNotification } from "@/core/im/chats-server-api";
import { getCurrentUserID } from "@/core/profile";
import { MainQueryClient } from "@/core/query-client";
import type { SocketHandler, SocketHandlers } from "@/core/server/app-socket";
import { isRecord } from "@/utils/is-record";
import { readConference } from "./conference";
import { jitsiWindowID } from "./conference-helper";
import { activeCloseConference, conferenceStore } from "./conference-store";
import { forgetMeeting } from "./joined-meetings";
import { OpenedJitsiWindowContext } from "./open-jitsi-window";

type Data = Readonly<Record<string, unknown>>;

/**
 * Runs the handler only for a successful message whose data is a record and drops the others
 * silently. The fields are still unchecked, so each handler has to test what it reads.
 */
const onNews =
  (handle: (data: Data) => void): SocketHandler<void> =>
  ({ isSuccess, data }) => {
    if (isSuccess && isRecord(data)) handle(data);
  };

export const conferenceHandler: SocketHandlers = {
  conferenceGrantModerator: onNews((data) => {
    const { conference } = OpenedJitsiWindowContext;
    // Without an open meeting the message isn't parsed at all. Of the parsed data, only the
    // moderators are used.
    const news = conference && readConference(data);
    if (!news) return;
    OpenedJitsiWindowContext.conference = { ...conference, moderators: news.moderators };
  }),

  conferenceInvite: onNews((data) => {
    const conference = readConference(data);
    // Undefined for an unreadable invitation and false for one to other people, so neither of them
    // rings or replaces an earlier call by the same person.
    const isForMe = conference?.invitee.some((id) => id === getCurrentUserID());
    if (conference && isForMe) conferenceStore.addInvitedConference(conference);
  }),

  getNotification: ({ isSuccess }) => {
    if (isSuccess) getNotification().catch(console.warn);
  },

  chatConferenceStatusChange: onNews(({ cgid }) => {
    if (!cgid) return;
    const queryKey = ["getLastOpenConferenceByChat", cgid];
    MainQueryClient.invalidateQueries({ queryKey }).catch(console.warn);
  }),

  conferenceClose: onNews(({ number }) => {
    if (typeof number !== "string") return;
    conferenceStore.removeInvitedConference(number);
    void forgetMeeting(number);
    const isShown = OpenedJitsiWindowContext.conference?.number === number;
    // The call is already removed here, so it stops ringing even if its meeting isn't shown. When
    // the user ends the meeting, activeCloseConference holds its number and the window is left to
    // close by itself.
    if (!isShown || activeCloseConference.number === number) return;
    // The meeting has ended, so closing its window doesn't have to report that the user leaves it.
    OpenedJitsiWindowContext.conference = undefined;
    tavoAPI.closeWindow(jitsiWindowID, true).catch(console.error);
  }),
};
