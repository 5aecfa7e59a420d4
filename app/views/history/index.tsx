import { QueryClientProvider } from "@tanstack/react-query";
import { type MouseEvent, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import HistoryWindowContext from "@/views/chats/history-window-context";
import { ChildWindow } from "@/views/common/child-page";
import useLang from "@/views/common/use-lang";
import ChatsHistory from "./chats-history";
import type { HistoryWindowAPI } from "./history-window";

declare global {
  interface Window {
    readonly chathistoryAPI?: HistoryWindowAPI;
  }
}

/** Opens links in the main window, so that this page isn't replaced. */
function followLink(event: MouseEvent): void {
  const { target } = event;
  const link = target instanceof Element ? target.closest("a[href], .app-link[data-url]") : null;
  const url = link?.getAttribute("data-url") ?? link?.getAttribute("href");
  if (!url) return;
  event.preventDefault();
  chathistoryAPI.openUrl(url, link, event.nativeEvent, { fromContent: true });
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
          <div className="app-chat-history-window" onClick={followLink}>
            <ChatsHistory cgid={first} />
          </div>
        </ChildWindow>
      </HistoryWindowContext>
    </QueryClientProvider>
  );
}
