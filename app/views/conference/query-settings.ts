import { chathistoryAPI } from "@/core/chathistory-api";

const RETRIES = 3;

/** Settings of queries to the company's chat server. */
export const querySettings = {
  // The company's server may be reachable without internet access.
  networkMode: "always",
  refetchOnWindowFocus: false,
  // Without a connection, retries fail too. Views ask again after the reconnect.
  retry: (failures: number) => chathistoryAPI.isUserOnline() === true && failures < RETRIES,
} as const;
