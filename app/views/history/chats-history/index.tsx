import { useState } from "react";
import ErrorBoundary from "@/components/error-boundary";
import Icon from "@/components/icon";
import useLang from "@/views/common/use-lang";
import ChatHistory from "@/views/history/chat-history";
import ChatsHistoryMenu from "@/views/history/chats-history-menu";
import "./chats-history.css";

export interface ChatsHistoryProps {
  /** The chat that is shown first. */
  cgid?: string;
}

/** All chats of the user, and the history of the one that is chosen. */
export default function ChatsHistory({ cgid = "" }: ChatsHistoryProps) {
  const [lang] = useLang();
  const [selected, setSelected] = useState(cgid);
  const [visited, setVisited] = useState<readonly string[]>(cgid ? [cgid] : []);
  const select = (gid: string): void => {
    setSelected(gid);
    if (!visited.includes(gid)) setVisited([...visited, gid]);
  };
  return (
    <div className="app-chats-history">
      <ChatsHistoryMenu selectedChat={selected} onSelectChat={select} />
      <div className="app-chats-history-content">
        <ErrorBoundary>
          {visited.map((gid) => (
            <ChatHistory key={gid} cgid={gid} hidden={gid !== selected} />
          ))}
          {!selected && (
            <div className="note dock">
              <Icon name="history" />
              {lang.string("chats.history.selectChatTip")}
            </div>
          )}
        </ErrorBoundary>
      </div>
    </div>
  );
}
