import { type HTMLAttributes, use, useState } from "react";
import ErrorBoundary from "@/components/error-boundary";
import Icon from "@/components/icon";
import { classes } from "@/utils/html-helper";
import HistoryWindowContext from "@/views/chats/history-window-context";
import useLang from "@/views/common/use-lang";
import ChatHistory from "@/views/history/chat-history";
import ChatsHistoryHeader from "@/views/history/chats-history-header";
import ChatsHistoryMenu from "@/views/history/chats-history-menu";
import "./chats-history.css";

export interface ChatsHistoryProps extends HTMLAttributes<HTMLDivElement> {
  /** The chat that is shown first. */
  cgid?: string;
}

function ChoiceNote() {
  const [lang] = useLang();
  return (
    <div className="note dock">
      <Icon name="history" />
      {lang.string("chats.history.selectChatTip")}
    </div>
  );
}

/** All chats of the user, and the history of the one that is chosen. */
export default function ChatsHistory({ cgid = "", className, ...rest }: ChatsHistoryProps) {
  const isInWindow = use(HistoryWindowContext);
  const [selected, setSelected] = useState(cgid);
  const [visited, setVisited] = useState<readonly string[]>(cgid ? [cgid] : []);
  const select = (gid: string): void => {
    setSelected(gid);
    if (!visited.includes(gid)) setVisited([...visited, gid]);
  };
  /** In their own window, chats keep the page that was read. */
  const shown = isInWindow ? visited : visited.filter((gid) => gid === selected);
  return (
    <div {...rest} className={classes("app-chats-history", className, { "in-window": isInWindow })}>
      <ChatsHistoryMenu selectedChat={selected} onSelectChat={select} />
      <ChatsHistoryHeader
        selectedChat={selected}
        className={classes({ "user-app-dragable": isInWindow })}
      />
      <div className="app-chats-history-content">
        <ErrorBoundary>
          {shown.map((gid) => (
            <ChatHistory key={gid} cgid={gid} hidden={gid !== selected} />
          ))}
          {!selected && <ChoiceNote />}
        </ErrorBoundary>
      </div>
    </div>
  );
}
