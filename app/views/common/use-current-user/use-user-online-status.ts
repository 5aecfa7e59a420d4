import { chathistoryAPI } from "@/core/chathistory-api";
import { useUserFact } from "./use-user-fact";

/** Returns whether the user is connected to the server. */
const useUserOnlineStatus = (): boolean =>
  useUserFact(() => chathistoryAPI.isUserOnline() ?? false);

export default useUserOnlineStatus;
