import type { MouseEvent } from "react";
import Button from "@/components/button";
import type { Conference } from "@/core/conference/conference";
import { showContextMenu } from "@/core/context-menu";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import { showConferenceDetailDialog } from "@/views/conference-app/conference-detail-dialog";
import ConferenceAppCardBrief from "./conference-app-card-brief";
import ConferenceAppCardButton from "./conference-app-card-button";

export interface ConferenceAppCardProps {
  conference: Conference;
  /** Use the full width of the column. */
  autoWidth?: boolean;
}

/** Meeting in the list. Clicking it outside of its buttons shows the details. */
export default function ConferenceAppCard({
  conference,
  autoWidth = false,
}: ConferenceAppCardProps) {
  const [lang] = useLang();
  const { status, topic } = conference;
  const showMenu = (event: MouseEvent) =>
    showContextMenu("conference.app.card.actions", { event, conference });
  return (
    <article
      className={classes("app-conference-card", { "is-closed": status === "closed" })}
      style={autoWidth ? undefined : { width: 260 }}
    >
      <header>
        {/* The click area of this button covers the card. */}
        <button
          type="button"
          className="x-text-ellipsis strong"
          title={topic}
          onClick={() => showConferenceDetailDialog(conference)}
        >
          {topic || lang.string("common.conference")}
        </button>
        <Button
          className="btn-icon small"
          icon="mdi-dots-vertical"
          aria-haspopup="menu"
          aria-label={lang.string("common.more")}
          onClick={showMenu}
        />
      </header>
      <ConferenceAppCardBrief conference={conference} />
      <ConferenceAppCardButton conference={conference} />
    </article>
  );
}
