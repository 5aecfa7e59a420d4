import { useEffect, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { HistoryFetchTask } from "@/core/im/chat-messages-history/fetch-history-events";

export interface HistoryFetchingStatus {
  readonly task: HistoryFetchTask | null;
  readonly fetching: boolean;
  /** In percent. */
  readonly progress: number;
}

function readStatus(): HistoryFetchingStatus {
  const task = chathistoryAPI.history.getFetchingTask();
  return { task, fetching: task?.isFetching ?? false, progress: task?.progress ?? 0 };
}

/**
 * Returns the progress of downloading complete histories. There is one download for all windows.
 */
export default function useHistoryFetchingStatus(): HistoryFetchingStatus {
  const [status, setStatus] = useState(readStatus);
  useEffect(() => {
    const { offFetchingHistoryEvent, onFetchingHistory } = chathistoryAPI.history;
    const update = (): void => setStatus(readStatus());
    const id = onFetchingHistory(update);
    update();
    return () => offFetchingHistoryEvent(id);
  }, []);
  return status;
}
