import { Fragment } from "react";
import Button from "@/components/button";
import { showToast } from "@/components/messager";
import type { Conference } from "@/core/conference/conference";
import { copyText } from "@/core/im/im-ui/menu-helper";
import { lang as texts } from "@/core/lang";
import { addSpaceForConferenceNumber } from "@/utils/conference-number";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import useToday from "@/views/common/use-today";
import { describeConferenceTime } from "@/views/conference/conference-invite-card/conference-time";
import FactList, { type Fact } from "@/views/conference/fact-list";
import MemberNames from "@/views/conference/member-names";
import MemberButton from "@/views/conference-app/member-button";

export interface ConferenceAppCardBriefProps {
  conference: Conference;
  showNote?: boolean;
  bigText?: boolean;
  showParticipants?: boolean;
}

/** Returns the participants of a closed meeting, or those who are present or invited. */
export const findParticipants = ({
  status,
  invitee,
  participants,
  subscribers,
}: Conference): readonly number[] =>
  status === "closed" ? subscribers : [...new Set([...participants, ...invitee])];

function copyNumber(shown: string): void {
  copyText(shown);
  const text = texts.format("common.copyConferenceNumber.messager", shown);
  showToast(text, { autoHide: 2400 });
}

/** Details of a meeting. Each one has a label for screen readers. */
export default function ConferenceAppCardBrief({
  conference,
  showNote = false,
  bigText = false,
  showParticipants = true,
}: ConferenceAppCardBriefProps) {
  const [lang] = useLang();
  useToday();
  const { note, openedBy } = conference;
  const number = addSpaceForConferenceNumber(conference.number);
  const people = showParticipants ? findParticipants(conference) : [];
  const facts: readonly Fact[] = [
    [
      lang.string("conference.time"),
      <strong key="time">{describeConferenceTime(conference, lang)}</strong>,
    ],
    [
      lang.string("conference.number"),
      <Fragment key="number">
        {number}
        <Button
          className="btn-icon small"
          icon="mdi-content-copy"
          aria-label={lang.string("common.copyConferenceNumber")}
          onClick={() => copyNumber(number)}
        />
      </Fragment>,
    ],
    [lang.string("conference.openedBy"), <MemberButton key="opener" memberID={openedBy} />],
    people.length > 0 && [
      lang.string("conference.participants"),
      <span key="people" className="app-conference-people">
        <MemberNames ids={people} />
      </span>,
    ],
    showNote && Boolean(note) && [lang.string("common.notes"), note],
  ];
  return (
    <FactList className={classes("app-conference-facts", { small: !bigText })} facts={facts} />
  );
}
