import { useAtomValue } from "jotai";
import Button from "@/components/button";
import type { Conference } from "@/core/conference/conference";
import { ignoreConference, joinConference } from "@/core/conference/conference-api";
import {
  checkConferenceWindowOpen,
  openConferenceWindow,
} from "@/core/conference/conference-helper";
import { conferenceStore, conferenceUpdateAtom } from "@/core/conference/conference-store";
import { OpenedJitsiWindowContext } from "@/core/conference/open-jitsi-window";
import { perform } from "@/core/server/perform";
import useLang from "@/views/common/use-lang";
import { updateConferenceGrid } from "@/views/conference-app/grid-state";

export interface ConferenceAppCardButtonProps {
  conference: Conference;
}

const isShown = (number: string): boolean =>
  checkConferenceWindowOpen() && OpenedJitsiWindowContext.conference?.number === number;

/**
 * Buttons for the current state of a meeting. They are updated when a call or a meeting window
 * changes.
 */
export default function ConferenceAppCardButton({
  conference: { number, status },
}: ConferenceAppCardButtonProps) {
  const [lang] = useLang();
  useAtomValue(conferenceUpdateAtom);
  const answer = (operation: (number: string) => Promise<unknown>) => () =>
    void perform(async () => {
      await operation(number);
      updateConferenceGrid();
    });
  if (isShown(number)) {
    return (
      <div className="app-conference-buttons">
        <Button
          className="primary"
          label={lang.string("conference.switchToConferenceWindow")}
          onClick={openConferenceWindow}
        />
      </div>
    );
  }
  const isInvited = conferenceStore.isConferenceInvited(number);
  if (!isInvited && status === "closed") return null;
  return (
    <div className="app-conference-buttons">
      <Button
        className="primary"
        label={lang.string("conference.join")}
        onClick={answer(joinConference)}
      />
      {isInvited && (
        <Button label={lang.string("conference.ignore")} onClick={answer(ignoreConference)} />
      )}
    </div>
  );
}
