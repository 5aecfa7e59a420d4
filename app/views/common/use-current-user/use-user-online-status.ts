import { chathistoryAPI } from "@/core/chathistory-api";
import { useUserFact } from "./use-user-fact";

/** Whether the user's line to the server is up. */
const useUserOnlineStatus = (): boolean =>
  useUserFact(() => chathistoryAPI.isUserOnline() ?? false);

export default useUserOnlineStatus;
