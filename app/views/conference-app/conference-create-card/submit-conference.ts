/** Submits the meeting form. Asks for confirmation if the result could be unexpected. */
import type { Dayjs } from "dayjs";
import { showConfirm } from "@/components/modal";
import { type Conference, ConferenceType } from "@/core/conference/conference";
import {
  createJitsiConference,
  editConference,
  joinConference,
} from "@/core/conference/conference-api";
import { events } from "@/core/events";
import { lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { isApproaching, isDue, writeTimes } from "./meeting-times";

export interface ConferenceForm {
  readonly topic: string;
  readonly start: Dayjs;
  readonly minutes: number;
  readonly reminder: number;
  /** Ids of the invited members without the user. */
  readonly participants: readonly number[];
  readonly note: string;
  readonly isInner: boolean;
}

/** Returns the topic for meetings without one. */
export function getDefaultTopic(conferenceType: ConferenceType): string {
  const name = getCurrentUser()?.displayName ?? "";
  const isPlanned = conferenceType === ConferenceType.scheduled;
  return lang.format(`conference.default${isPlanned ? "Appointment" : ""}Topic`, name);
}

export const startFromForm = ({
  topic,
  participants,
  note,
  isInner,
}: ConferenceForm): Promise<boolean> => {
  const subject = topic.trim() || getDefaultTopic(ConferenceType.default);
  return createJitsiConference({ invitee: participants, subject, note, isInner });
};

const updateGrid = (): void => events.emit("conference.app.grid.update");

/**
 * Plans a meeting or changes a planned one.
 *
 * @returns whether the server has accepted the meeting; otherwise the form must stay open
 */
export async function planFromForm(form: ConferenceForm, planned?: Conference): Promise<boolean> {
  const { topic, start, minutes, reminder, participants, note, isInner } = form;
  const startsNow = isDue(start);
  if (startsNow && !(await showConfirm(lang.string("conference.appointment.finishConfirm")))) {
    return false;
  }
  const me = getCurrentUser()?.id ?? 0;
  const options = {
    ...writeTimes(start, minutes),
    // The user isn't invited to a meeting that starts immediately, because they join it directly.
    invitee: startsNow ? participants : [...new Set([me, ...participants])],
    subject: topic.trim() || getDefaultTopic(ConferenceType.scheduled),
    reminderTime: reminder,
    note,
    isInner,
  };
  if (!planned) {
    const type = startsNow ? ConferenceType.default : ConferenceType.scheduled;
    const isPlanned = await createJitsiConference({ ...options, type });
    if (isPlanned) updateGrid();
    return isPlanned;
  }
  const question = lang.string("conference.editApproachingMeetingConfirm");
  if (isApproaching(planned) && !(await showConfirm(question))) return false;
  const { number } = planned;
  await editConference({ ...options, number, type: ConferenceType.scheduled });
  updateGrid();
  if (startsNow) void joinConference(number);
  return true;
}
