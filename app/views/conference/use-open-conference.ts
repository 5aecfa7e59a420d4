import { useQuery } from "@tanstack/react-query";
import { useEffect } from "react";
import type { Conference } from "@/core/conference/conference";
import { getLastOpenConferenceByChat } from "@/core/conference/conference-api";
import { events } from "@/core/events";
import { onActiveChat } from "@/core/im/chat-active-state";
import { MainQueryClient } from "@/core/query-client";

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
  useEffect(() => {
    if (!canAsk) return undefined;
    const id = onActiveChat((gid) => {
      if (gid === cgid) void refetch();
    });
    return () => {
      events.off(id);
    };
  }, [canAsk, cgid, refetch]);
  return data ?? null;
}
