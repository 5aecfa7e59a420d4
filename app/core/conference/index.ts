/** Meetings: calls, messages from the chat server, and the meeting window. */
import { asStop, type Stop } from "@/core/events";
import { socket } from "@/core/server/app-socket";
import { conferenceHandler } from "./conference-handler";
import { startConferenceNotice } from "./conference-notice";
import { startConferenceWindow } from "./open-jitsi-window";

export const startConferences = (): Stop =>
  asStop(socket.setHandlers(conferenceHandler), startConferenceNotice(), startConferenceWindow());
