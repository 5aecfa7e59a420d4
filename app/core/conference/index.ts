/** Meetings: calls, the records of the chat server, and the window that the user takes part in. */
import { asStop, type Stop } from "@/core/events";
import { socket } from "@/core/server/app-socket";
import { conferenceHandler } from "./conference-handler";
import { startConferenceNotice } from "./conference-notice";
import { startConferenceWindow } from "./open-jitsi-window";

export const startConferences = (): Stop =>
  asStop(socket.setHandlers(conferenceHandler), startConferenceNotice(), startConferenceWindow());
