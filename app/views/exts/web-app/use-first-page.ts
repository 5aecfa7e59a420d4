import { useQuery } from "@tanstack/react-query";
import { useId, useState } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";
import type { OpenedApp } from "@/exts/opened-app";
import { CodedError } from "@/utils/coded-error";
import useReconnect from "@/views/common/use-reconnect";
import { querySettings } from "@/views/conference/query-settings";

export interface FirstPage {
  /** Empty until the address is known. */
  readonly address: string;
  readonly isWaiting: boolean;
  /** Null if the address is known or requested. */
  readonly error: unknown;
  readonly reload: () => void;
}

/** Returns the address that an app's view begins with. Some apps request it from the server. */
export default function useFirstPage(opened: OpenedApp): FirstPage {
  const id = useId();
  const [{ page, hasServerEntry }] = useState(() => ({
    page: opened.directUrl ?? "",
    hasServerEntry: opened.app.hasServerEntry,
  }));
  const query = {
    ...querySettings,
    queryKey: ["appFirstPage", opened.id, id],
    queryFn: async () => {
      const address = await opened.app.getEntryUrl(page);
      if (!address) throw new CodedError("INVALID_URL");
      return address;
    },
    enabled: hasServerEntry,
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
    // The address is personal.
    gcTime: 0,
  };
  const { data, error, isFetching, refetch } = useQuery(query, chathistoryAPI.mainQueryClient);
  const reload = () => void refetch();
  useReconnect(error !== null, reload);
  return {
    address: hasServerEntry ? (data ?? "") : page,
    isWaiting: isFetching,
    error: isFetching ? null : error,
    reload,
  };
}
