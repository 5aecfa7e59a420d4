import { isUserOnline } from "@/core/profile";
import { useUserFact } from "./use-user-fact";

/** Whether the user's line to the server is up. */
const useUserOnlineStatus = (): boolean => useUserFact(() => isUserOnline() ?? false);

export default useUserOnlineStatus;
