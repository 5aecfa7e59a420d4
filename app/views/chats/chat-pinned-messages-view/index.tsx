import { type MouseEvent, memo, useState } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import { showContextMenu } from "@/core/context-menu";
import type { ChatMessage } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { lang } from "@/core/lang";
import MessageSummarySpan from "@/views/chats/message-summary-span";
import useChatPinnedMessages from "@/views/chats/use-chat/use-chat-pinned-messages";
import useLang from "@/views/common/use-lang";

export interface ChatPinnedMessagesViewProps {
  gid: string;
}

const markBulletin = (text: string, { bulletin }: ChatMessage): string =>
  bulletin ? `[${lang.string(`chat.bulletin.type.${bulletin.type}`)}] ${text}` : text;

/** Shows one pinned message at a time, starting with the newest. */
function ChatPinnedMessagesView({ gid }: ChatPinnedMessagesViewProps) {
  useLang();
  const pins = useChatPinnedMessages(gid);
  const [chosen, setChosen] = useState({ count: 0, page: 0 });
  const last = pins.length - 1;
  const shown = chosen.count === pins.length ? chosen : { count: pins.length, page: last };
  // Return to the newest message when one is pinned or unpinned.
  if (shown !== chosen) setChosen(shown);
  const place = shown.page;
  const id = pins[place];
  if (id === undefined) return null;
  const goTo = (page: number) => setChosen({ count: pins.length, page });
  const showMenu = (event: MouseEvent): void => {
    const message = chatMessagesStore.peekCacheItem(id);
    if (!message) return;
    event.preventDefault();
    showContextMenu("chat.pinned", { event, chat: message.cgid, message });
  };
  return (
    <div className="app-chat-pinned-messages">
      <Icon name="pin" />
      <MessageSummarySpan
        type="a"
        href={`krt://showChatMessage//${id}`}
        messageID={id}
        cgid={gid}
        formatCallback={markBulletin}
        onContextMenu={showMenu}
      />
      {pins.length > 1 && (
        <span className="pager" title={`${place + 1}/${pins.length}`}>
          <Button
            className="small"
            icon="chevron-up"
            aria-label={lang.string("pager.prev")}
            disabled={place === 0}
            onClick={() => goTo(place - 1)}
          />
          <Button
            className="small"
            icon="chevron-down"
            aria-label={lang.string("pager.next")}
            disabled={place === last}
            onClick={() => goTo(place + 1)}
          />
        </span>
      )}
    </div>
  );
}

export default memo(ChatPinnedMessagesView);
