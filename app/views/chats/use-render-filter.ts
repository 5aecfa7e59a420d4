import { useSyncExternalStore } from "react";
import { chathistoryAPI } from "@/core/chathistory-api";

/** Rerenders when extensions that change the texts of messages have come or gone. */
export default function useRenderFilter(): void {
  useSyncExternalStore(chathistoryAPI.subscribeRenderFilter, chathistoryAPI.getRenderFilterVersion);
}
