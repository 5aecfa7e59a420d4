/*
 * Offers two buttons while no download is running: one opens the menu for fetching messages, the
 * other the menu for choosing which chats are meant. The choice is kept as state here and reaches
 * the first menu as params. While a download is running, a single button with the progress takes
 * their place, and pressing it aborts the download.
 */
import { type MouseEvent, useState } from "react";
import Button from "@/components/button";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { MenuContext } from "@/core/context-menu";
import { showContextMenuWithItems } from "@/core/context-menu-independent";
import useLang from "@/views/common/use-lang";
import type { HistoryFetchingStatus } from "@/views/history/use-history-fetching-status";

export interface DownloadControlProps extends HistoryFetchingStatus {
  selectedChat: string;
  /** Hide the label of the button, so that the search message has enough space. */
  isSmall: boolean;
}

function showMenu(name: string, context: MenuContext & { event: MouseEvent }): void {
  // Read during the event, because React sets currentTarget only while the handler runs.
  const { currentTarget: triggerElement } = context.event;
  const position = { triggerElement, direction: "below-right" } as const;
  const items = chathistoryAPI.contextMenu.getContextMenuItems(name, context);
  showContextMenuWithItems(name, items, { ...context, options: { position } });
}

/**
 * Downloads missing messages, so that they can be searched. Shows the progress while it is running.
 */
export default function DownloadControl({
  fetching,
  progress,
  selectedChat,
  isSmall,
}: DownloadControlProps) {
  const [lang] = useLang();
  // The second menu gets this value and its setter in its context, so its items can change the
  // choice.
  const [chatType, setChatType] = useState("currentChat");
  if (fetching) {
    return (
      <Button
        className="app-history-download"
        icon="sync spin"
        label={`${lang.string("chats.history.fetchingMessages")} ${Math.floor(progress)}%`}
        title={lang.string("common.cancel")}
        onClick={() => chathistoryAPI.history.abortSyncHistory()}
      />
    );
  }
  // An empty list stands for no particular chat. With "a" selected, "currentChat" gives ["a"] and
  // "allChats" gives []; without a selected chat it is empty for both.
  const params = chatType === "allChats" || !selectedChat ? [] : [selectedChat];
  return (
    <div className="app-history-download">
      <Button
        icon="cloud-sync"
        label={isSmall ? undefined : lang.string("chats.history.fetchAll")}
        aria-label={lang.string("chats.history.fetchAll")}
        title={lang.string("chats.history.fetchAllFromServer")}
        onClick={(event) => showMenu("chats.history.fetchAllButton", { event, params })}
      />
      <Button
        icon="chevron-down"
        aria-label={lang.string("chats.history.fetchAllFromServer")}
        onClick={(event) => showMenu("chats.sync.type.menu", { event, chatType, setChatType })}
      />
    </div>
  );
}
