/** Notifies the user that the saved messages were lost, and offers to download them again. */
import { showMessager, showToast } from "@/components/messager";
import { showContextMenu } from "@/core/context-menu";
import { onLostDatabase } from "@/core/db";
import type { Stop } from "@/core/events";
import {
  offFetchingHistoryEvent,
  onFinishFetchingHistory,
} from "@/core/im/chat-messages-history/fetch-history-events";
import { lang } from "@/core/lang";

function tellEndOfDownload(): void {
  const id = onFinishFetchingHistory(({ progress }) => {
    offFetchingHistoryEvent(id);
    if (progress < 100) return;
    showToast(lang.string("chats.history.fetchFinish"), { type: "success", autoHide: true });
  });
}

export const followLostHistory = (): Stop =>
  onLostDatabase(() => {
    showMessager(lang.string("chats.history.lost"), {
      id: "lost-history",
      type: "warning",
      // The user may be typing, so the message doesn't block clicks.
      backdrop: false,
      actions: [
        {
          label: lang.string("chats.history.fetchAll"),
          click(_, event) {
            tellEndOfDownload();
            showContextMenu("chats.history.fetchAllButton", { event });
          },
        },
      ],
    });
  });
