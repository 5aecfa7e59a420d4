import { showModal } from "@/components/modal";
import type { Conference } from "@/core/conference/conference";
import { CONFERENCE_DETAIL_DIALOG_ID } from "@/core/conference/conference-ui";
import { showContextMenu } from "@/core/context-menu";
import { lang } from "@/core/lang";
import useLang from "@/views/common/use-lang";
import ConferenceAppCardBrief from "@/views/conference-app/conference-app-card/conference-app-card-brief";
import ConferenceAppCardButton from "@/views/conference-app/conference-app-card/conference-app-card-button";
import ConferenceAppDetailMembers from "./detail-members";
import "@/views/conference-app/conference-app.css";

const MENU = "conference.app.card.actions";

export function ConferenceAppDetailCard({ conference }: { conference: Conference }) {
  const [lang] = useLang();
  return (
    <div className="app-conference-detail">
      <ConferenceAppCardBrief conference={conference} showNote bigText showParticipants={false} />
      <div className="app-conference-detail-label">
        {lang.string("conference.participantsList")}
      </div>
      <ConferenceAppDetailMembers ids={conference.invitee} />
      <ConferenceAppCardButton conference={conference} />
    </div>
  );
}

export function showConferenceDetailDialog(conference: Conference): void {
  showModal({
    id: CONFERENCE_DETAIL_DIALOG_ID,
    className: "app-conference-detail-modal",
    style: { width: 450 },
    title: conference.topic || lang.string("common.conference"),
    actions: false,
    headerButtons: [
      {
        id: MENU,
        iconName: "mdi-dots-vertical",
        title: lang.string("common.more"),
        onClick: (event) => showContextMenu(MENU, { event, conference }),
      },
    ],
    content: <ConferenceAppDetailCard conference={conference} />,
  });
}

export default { show: showConferenceDetailDialog };
