import { useQuery } from "@tanstack/react-query";
import { type HTMLAttributes, type MouseEvent, memo, use, useSyncExternalStore } from "react";
import Button from "@/components/button";
import Spinner from "@/components/spinner";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { Conference } from "@/core/conference/conference";
import type { ChatMessage } from "@/core/im/chat-message";
import { classes } from "@/utils/html-helper";
import HistoryWindowContext from "@/views/chats/history-window-context";
import useLang from "@/views/common/use-lang";
import useReconnect from "@/views/common/use-reconnect";
import useSeen from "@/views/common/use-seen";
import { ConferenceBrief } from "@/views/conference/conference-invite-card";
import { querySettings } from "@/views/conference/query-settings";

export interface MessageContentConferenceInviteProps extends HTMLAttributes<HTMLDivElement> {
  message: ChatMessage;
  conferenceNumber: string;
  title?: string | undefined;
}

/** Time in milliseconds for which the data of a meeting is cached. */
const FRESH = 10_000;

/** Asks again when the invitation comes back into view, because a meeting can be moved or cancelled. */
function useConference(number: string, isSeen: boolean) {
  const query = {
    ...querySettings,
    queryKey: ["conferenceGetByNumber", number],
    queryFn: () => chathistoryAPI.conferenceGetByNumber(number),
    enabled: isSeen,
    staleTime: FRESH,
    refetchOnWindowFocus: true,
  };
  const { data, isError, refetch } = useQuery(query, chathistoryAPI.mainQueryClient);
  useReconnect(isError, () => void refetch());
  return { conference: data, isError };
}

function InviteButtons({ conference }: { conference: Conference }) {
  const [lang] = useLang();
  const { conferenceStore, ignoreConference, joinConference, onConferenceUpdate } = chathistoryAPI;
  const { number } = conference;
  const isCalling = useSyncExternalStore(onConferenceUpdate, () =>
    conferenceStore.isConferenceInvited(number),
  );
  return (
    <footer>
      <Button
        className="small plain"
        label={lang.string("common.viewDetail")}
        onClick={() => chathistoryAPI.showConferenceDetailDialog(conference)}
      />
      {isCalling && (
        <>
          <Button
            className="small primary"
            label={lang.string("conference.join")}
            onClick={() => void joinConference(number)}
          />
          <Button
            className="small"
            label={lang.string("conference.ignore")}
            // The call is muted on this computer even if the request fails.
            onClick={() => void ignoreConference(number).catch(console.warn)}
          />
        </>
      )}
    </footer>
  );
}

/** Invitation to a meeting, with the current state of the meeting. */
function MessageContentConferenceInvite({
  message,
  conferenceNumber,
  title,
  className,
  ...rest
}: MessageContentConferenceInviteProps) {
  const [lang] = useLang();
  const isOnlyRead = use(HistoryWindowContext);
  const [ref, isSeen] = useSeen();
  const { conference, isError } = useConference(conferenceNumber, isSeen);
  const showMenu = (event: MouseEvent): void => {
    const context = { event, conference, message };
    chathistoryAPI.contextMenu.showContextMenu("message.conference-invite-card", context);
  };
  return (
    <div
      {...rest}
      ref={ref}
      className={classes("app-message-content-box app-message-conference", className)}
    >
      <header>
        <strong className="x-text-ellipsis">
          {title || lang.string("conference.cardDefaultTitle")}
        </strong>
        {conference && !isOnlyRead && (
          <Button
            className="btn-icon small"
            icon="mdi-dots-horizontal"
            aria-haspopup="menu"
            aria-label={lang.string("common.more")}
            onClick={showMenu}
          />
        )}
      </header>
      {conference && <ConferenceBrief conference={conference} />}
      {conference && !isOnlyRead && <InviteButtons conference={conference} />}
      {conference === null && <p>{lang.string("conference.invalidNumber")}</p>}
      {conference === undefined &&
        (isError ? (
          <p role="alert">{lang.string("error.HTTP_STATUS_500")}</p>
        ) : (
          <Spinner className="is-waiting" />
        ))}
    </div>
  );
}

export default memo(MessageContentConferenceInvite);
