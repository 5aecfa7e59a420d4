import { QueryClientProvider } from "@tanstack/react-query";
import { useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import HistoryWindowContext from "@/views/chats/history-window-context";
import { ChildWindow, followLink } from "@/views/common/child-page";
import useLang from "@/views/common/use-lang";
import ChatsHistory from "./chats-history";
import type { HistoryWindowAPI } from "./history-window";

declare global {
  interface Window {
    readonly chathistoryAPI?: HistoryWindowAPI;
  }
}

/** Content of the history window. It shows data of the main window and has no stores of its own. */
export default function IndependentHistoryWindow({
  cgid,
  mainQueryClient,
}: Pick<HistoryWindowAPI, "cgid" | "mainQueryClient">) {
  const [lang] = useLang();
  const [first] = useState(cgid);
  const title = lang.string("chats.history.title");
  return (
    <QueryClientProvider client={mainQueryClient}>
      <HistoryWindowContext value={true}>
        <ChildWindow title={title} heading={title}>
          {/* biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: it only follows its links, which have keys */}
          <div
            className="app-chat-history-window"
            onClick={(event) => followLink(event, chathistoryAPI.openUrl)}
          >
            <ChatsHistory cgid={first} />
          </div>
        </ChildWindow>
      </HistoryWindowContext>
    </QueryClientProvider>
  );
}
