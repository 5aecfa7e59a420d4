/** Dialogs for starting, planning and joining meetings. Loaded on first use. */
import type { ReactNode } from "react";
import { showModal } from "@/components/modal";
import type { Conference } from "@/core/conference/conference";
import { refuseSecondConference } from "@/core/conference/conference-api";
import { lang } from "@/core/lang";
import ConferenceCreateCard from "./conference-create-card";
import ConferenceJoinCard from "./conference-join-card";
import { CONFERENCE_CREATE_DIALOG_ID } from "./dialog-id";

const FORM_WIDTH = 392;

function showCard(title: string, content: ReactNode, width?: number): void {
  showModal({
    id: CONFERENCE_CREATE_DIALOG_ID,
    modal: true,
    title,
    content,
    actions: false,
    enableBackdropClick: false,
    // Otherwise, Escape in a picker or question above the form would close the form, too.
    hotkey: false,
    ...(width && { style: { width } }),
  });
}

export const showDetachedConferenceCreateDialog = (): void =>
  showCard(
    lang.string("conference.create"),
    <ConferenceCreateCard key="create" type="create" conferenceType="default" />,
    FORM_WIDTH,
  );

export function showDetachedConferenceJoinDialog(): void {
  if (refuseSecondConference()) return;
  showCard(lang.string("conference.joinConference"), <ConferenceJoinCard key="join" />);
}

export const showConferenceAppointmentDialog = (): void =>
  showCard(
    lang.string("conference.appointment"),
    <ConferenceCreateCard key="plan" type="create" conferenceType="scheduled" />,
    FORM_WIDTH,
  );

export const showConferenceAppointmentEditDialog = (conference: Conference): void =>
  showCard(
    lang.string("conference.edit"),
    <ConferenceCreateCard
      key={conference.number}
      type="edit"
      conferenceType="scheduled"
      conference={conference}
    />,
    FORM_WIDTH,
  );
