/** Opens the meeting window and reports to the server whether the user is in a meeting. */
import { type Dialogs, dialogs } from "@/core/dialogs";
import { asStop, type Stop } from "@/core/events";
import { type Lang, lang } from "@/core/lang";
import { getCurrentUser, onUserLogin, onUserStatusChange } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import { openChildWindow } from "@/core/ui/open-child-window";
import { openUrlInBrowser } from "@/core/ui/url";
import platform from "@/platform";
import { onChildWindowClosed } from "@/window-bridge";
import type { Conference } from "./conference";
import { checkConferenceWindowOpen, jitsiWindowID } from "./conference-helper";
import { closeConference, grantModerator, leaveConference } from "./conference-requests";
import { announceConferenceUpdate } from "./conference-store";
import { createFrameAddress, getAvatarAddress } from "./frame-address";
import { forgetMeeting, getJoinedMeetings, rememberMeeting } from "./joined-meetings";

/** The meeting that is open in the window. */
export const OpenedJitsiWindowContext: { conference?: Conference | undefined } = {};

/** API for the page of the meeting window. */
export interface JitsimeetAPI {
  readonly currentUser: User;
  readonly conference: Conference;
  /** Address of the conference page. */
  readonly frameAddress: string;
  /** Address of the user's avatar on the conference server. */
  readonly avatarAddress: string | undefined;
  readonly openUrlInBrowser: (url: string) => Promise<unknown>;
  readonly Lang: Lang;
  readonly showConferenceInviteDialog: Dialogs["showConferenceInviteDialog"];
  readonly showAndFocusMainWindow: () => unknown;
  readonly grantModerator: typeof grantModerator;
  readonly closeConference: typeof closeConference;
}

/** Numbers of meetings that the user has left, until the server has confirmed it. */
const left = new Set<string>();

/**
 * Reports to the server whether the user is in a meeting. Repeated after the next login if the
 * server doesn't confirm it.
 */
async function reportPresence(): Promise<void> {
  const user = getCurrentUser();
  const numbers = [...left];
  const statusBefore = user?.statusBeforeJoinconference?.name;
  if (!user?.isOnline || (!statusBefore && numbers.length === 0)) return;
  const isInMeeting = checkConferenceWindowOpen();
  const status = isInMeeting ? "meeting" : (statusBefore ?? user.statusName ?? "online");
  for (const number of numbers) leaveConference(number).catch(console.warn);
  // The server only replies to this request. The reply also confirms the previous ones.
  const isHeard = await socket.changeUserStatus(status);
  if (!isHeard) return;
  for (const number of numbers) if (left.delete(number)) void forgetMeeting(number);
  if (!isInMeeting && !checkConferenceWindowOpen()) user.setStatusBeforeJoinconference();
}

function endMeeting(): void {
  const { conference } = OpenedJitsiWindowContext;
  OpenedJitsiWindowContext.conference = undefined;
  if (conference && getCurrentUser()?.isVerified) left.add(conference.number);
}

/** Leaves a meeting that has no window. While offline, this happens after the reconnect. */
export function leaveMeeting(number: string): void {
  left.add(number);
  void reportPresence();
}

/** Returns null and shows the open window if the user is already in a meeting. */
export function openJitsiWindow(conference: Conference): Window | null {
  const currentUser = getCurrentUser();
  if (!currentUser) throw new Error("Cannot join a meeting without a login.");
  const opened = openChildWindow({
    type: jitsiWindowID,
    features: {
      title: lang.string("conference.window.title"),
      minWidth: 1000,
      width: 1000,
      minHeight: 600,
      overlayIcon: "conference-win.png",
      vibrancy: "popover",
      closeConfirm: true,
      closeConfirmLabel: "app.conference.closeConfirm",
    },
    createAPI: (): JitsimeetAPI => ({
      currentUser,
      conference,
      frameAddress: createFrameAddress(currentUser, conference, lang.name),
      avatarAddress: getAvatarAddress(currentUser),
      openUrlInBrowser,
      Lang: lang,
      showConferenceInviteDialog: dialogs.showConferenceInviteDialog,
      showAndFocusMainWindow: () => platform.call("ui.showAndFocusWindow"),
      grantModerator,
      closeConference,
    }),
  });
  if (!opened) return null;
  // The close event of the previous window may not have arrived yet.
  endMeeting();
  left.delete(conference.number);
  void rememberMeeting(conference.number);
  OpenedJitsiWindowContext.conference = conference;
  if (!currentUser.statusBeforeJoinconference) {
    currentUser.setStatusBeforeJoinconference(currentUser.status);
  }
  void reportPresence();
  announceConferenceUpdate();
  return opened;
}

function handleWindowClosed(name: string): void {
  if (name !== jitsiWindowID || checkConferenceWindowOpen()) return;
  endMeeting();
  void reportPresence();
  announceConferenceUpdate();
}

/** After a login, also leaves the meetings during which the program has ended. */
async function finishMeetings(): Promise<void> {
  try {
    const numbers = await getJoinedMeetings();
    const open = OpenedJitsiWindowContext.conference?.number;
    for (const number of numbers) if (number !== open) left.add(number);
  } catch (error) {
    console.warn("The meetings of the last session can't be read.", error);
  }
  await reportPresence();
}

/**
 * Leaves all meetings when the session ends. The status changes before the logout request is sent.
 * The server doesn't confirm this, so it is repeated after the next login.
 */
function endSession(user: User): void {
  const { conference } = OpenedJitsiWindowContext;
  if (conference) left.add(conference.number);
  if (socket.isConnected) for (const number of left) leaveConference(number).catch(console.warn);
  left.clear();
  user.setStatusBeforeJoinconference();
}

export const startConferenceWindow = (): Stop =>
  asStop(
    onChildWindowClosed(handleWindowClosed),
    onUserLogin((_, error) => void (error || finishMeetings())),
    onUserStatusChange((_, __, user) => void (user.isUnverified && endSession(user))),
  );
