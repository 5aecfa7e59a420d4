import { useQuery } from "@tanstack/react-query";
import { useCallback, useEffect } from "react";
import type { Conference } from "@/core/conference/conference";
import { getLastOpenConferenceByChat } from "@/core/conference/conference-api";
import { events } from "@/core/events";
import { isOpenedActiveChat, onActiveChat } from "@/core/im/chat-active-state";
import { MainQueryClient } from "@/core/query-client";
import useReconnect from "@/views/common/use-reconnect";

/**
 * Returns the running meeting of a chat. It is requested when the chat opens, and updated by
 * notifications of the server.
 */
export function useOpenConference(cgid: string, canAsk: boolean): Conference | null {
  const query = {
    queryKey: ["getLastOpenConferenceByChat", cgid],
    queryFn: () => getLastOpenConferenceByChat(cgid),
    enabled: canAsk,
    refetchOnWindowFocus: false,
    retry: false,
  };
  const { data, refetch } = useQuery(query, MainQueryClient);
  // Keep a running request, for example that of the chat that is opened first.
  const askAgain = useCallback(() => void refetch({ cancelRefetch: false }), [refetch]);
  useEffect(() => {
    if (!canAsk) return undefined;
    const id = onActiveChat((gid) => {
      if (gid === cgid) askAgain();
    });
    return () => {
      events.off(id);
    };
  }, [canAsk, cgid, askAgain]);
  useReconnect(canAsk, () => {
    if (isOpenedActiveChat(cgid)) askAgain();
  });
  return data ?? null;
}
