/** Starts and joins meetings. Also exports the requests about meetings. */
import { showToast } from "@/components/messager";
import { lang } from "@/core/lang";
import { isRefusal } from "@/core/server/request-failures";
import type { LangKey } from "@/lang/zh-cn";
import { type Conference, ConferenceType } from "./conference";
import {
  assertConferenceAllowed,
  checkConferenceWindowOpen,
  getConferenceDomain,
  openConferenceWindow,
} from "./conference-helper";
import {
  conferenceGetByNumber,
  type NewConferenceOptions,
  requestJoin,
  requestNewConference,
} from "./conference-requests";
import { conferenceStore } from "./conference-store";
import { forgetMeeting, rememberMeeting } from "./joined-meetings";
import { leaveMeeting, openJitsiWindow } from "./open-jitsi-window";

export * from "./conference-requests";

const showError = (text: string) =>
  showToast(text, { type: "danger", icon: "alert", autoHide: false });

/** A user can only be in one meeting. If one is open, shows it and returns true. */
export function refuseSecondConference(): boolean {
  if (!checkConferenceWindowOpen()) return false;
  showError(lang.string("conference.error.alreadyExist"));
  openConferenceWindow();
  return true;
}

function enter(conference: Conference): void {
  try {
    openJitsiWindow(conference);
  } catch (error) {
    leaveMeeting(conference.number);
    throw error;
  }
}

let isEntering = false;

/**
 * Ignores calls while a meeting is being opened. Otherwise a double click would create a second
 * meeting that nobody ends.
 *
 * @param failure key of the error message
 */
async function enterOnce(
  find: () => Promise<Conference | null>,
  failure: LangKey,
): Promise<boolean> {
  if (isEntering || refuseSecondConference()) return false;
  isEntering = true;
  try {
    const conference = await find();
    if (conference) enter(conference);
    return conference !== null;
  } catch (error) {
    console.error(failure, error);
    showError(lang.string(failure));
    return false;
  } finally {
    isEntering = false;
  }
}

/** If the answer is lost, the server may still count the user as a participant. */
async function join(number: string): Promise<Conference> {
  void rememberMeeting(number);
  try {
    return await requestJoin(number);
  } catch (error) {
    if (isRefusal(error)) void forgetMeeting(number);
    else leaveMeeting(number);
    throw error;
  }
}

async function plan(options: NewConferenceOptions): Promise<boolean> {
  try {
    await requestNewConference(options);
  } catch (error) {
    console.error("conference.message.createFail", error);
    showError(lang.string("conference.message.createFail"));
    return false;
  }
  const toast = { type: "info", autoHide: true } as const;
  showToast(lang.string("conference.appointment.success"), toast);
  return true;
}

/**
 * Creates a meeting and opens it unless it is scheduled. Shows errors to the user and returns
 * whether the meeting was created.
 */
export async function createJitsiConference(options: NewConferenceOptions): Promise<boolean> {
  assertConferenceAllowed();
  return options.type === ConferenceType.scheduled
    ? plan(options)
    : enterOnce(() => requestNewConference(options), "conference.message.createFail");
}

/** Shows an error and returns null if the user can't join. */
async function findAndJoin(number: string): Promise<Conference | null> {
  const present = await conferenceGetByNumber(number);
  if (!present || present.status === "closed") {
    conferenceStore.removeInvitedConference(number);
    const reason = present ? "conference.message.closed" : "conference.invalidNumber";
    showError(lang.string(reason));
    return null;
  }
  const conference = await join(number);
  conferenceStore.removeInvitedConference(number);
  return conference;
}

/** Shows errors to the user. */
export async function joinConference(number: string): Promise<void> {
  if (getConferenceDomain()) {
    await enterOnce(() => findAndJoin(number), "conference.message.joinFail");
  } else showError(lang.error("ACTION_NOT_ALLOWED"));
}
