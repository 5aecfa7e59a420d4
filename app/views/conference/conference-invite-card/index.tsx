/** Invitation to a meeting. The history window shows it without buttons. */
import type { MouseEventHandler } from "react";
import Button from "@/components/button";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Conference } from "@/core/conference/conference";
import { classes } from "@/utils/html-helper";
import MemberAvatar from "@/views/common/member-avatar";
import MemberNameSpan from "@/views/common/member-name-span";
import useLang from "@/views/common/use-lang";
import { ConferenceBrief } from "./conference-brief";
import "./conference-invite-card.css";

export { ConferenceBrief, type ConferenceBriefOptions } from "./conference-brief";
export { describeConferenceTime } from "./conference-time";

export interface ConferenceTopicProps {
  conference: Conference;
  className?: string;
}

export const ConferenceTopic = ({ conference, className }: ConferenceTopicProps) => (
  <div className={classes("x-text-ellipsis strong", className)}>{conference.topic}</div>
);

export interface ConferenceActionsProps {
  conference: Conference;
  /** Called for all clicks in the row, not only for those on a button. */
  actionButtonsClickCallback?: MouseEventHandler<HTMLElement>;
}

/** Shows who is calling, with buttons for joining and ignoring the call. */
export function ConferenceActions({
  conference: { invitee, number, openedBy },
  actionButtonsClickCallback,
}: ConferenceActionsProps) {
  const [lang] = useLang();
  const { ignoreConference, isCurrentUser, joinConference } = chathistoryAPI;
  const isInvited = invitee.some(isCurrentUser);
  return (
    <div className="app-conference-actions">
      <MemberAvatar memberID={openedBy} size={26} />
      <span className="-flex-auto">
        <MemberNameSpan memberID={openedBy} className="strong" />{" "}
        {lang.string(isInvited ? "conference.inviteTip" : "conference.status.creating")}
      </span>
      {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: keys reach it as clicks of the buttons */}
      <span className="-flex-none" onClick={actionButtonsClickCallback}>
        <Button
          className="btn-icon -rounded-full app-conference-join"
          data-id="joinConference"
          icon="phone-return"
          data-hint={lang.string("conference.join")}
          onClick={() => void joinConference(number)}
        />
        <Button
          className="btn-icon -rounded-full app-conference-ignore hint--bottom-left"
          data-id="ignoreConference"
          icon="phone-off"
          data-hint={lang.string("conference.ignore")}
          // The call is muted on this computer even if the request fails.
          onClick={() => void ignoreConference(number).catch(console.warn)}
        />
      </span>
    </div>
  );
}

export interface ConferenceInviteCardProps extends ConferenceActionsProps {
  isTopButtons?: boolean;
  hideBrief?: boolean;
}

export default function ConferenceInviteCard({
  conference,
  actionButtonsClickCallback,
  isTopButtons = false,
  hideBrief = false,
}: ConferenceInviteCardProps) {
  const actions = <ConferenceActions {...{ conference, actionButtonsClickCallback }} />;
  return (
    <div className="app-conference-invite-card user-selectable">
      {isTopButtons && actions}
      {!hideBrief && (
        <>
          <ConferenceTopic conference={conference} />
          <ConferenceBrief conference={conference} displayOptions={{ topic: false }} />
        </>
      )}
      {!isTopButtons && actions}
    </div>
  );
}
