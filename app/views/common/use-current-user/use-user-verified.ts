import { isUserVerified } from "@/core/profile";
import { useUserFact } from "./use-user-fact";

/** Whether somebody is logged in, be it that the line is down for a moment. */
const useUserVerified = (): boolean => useUserFact(isUserVerified);

export default useUserVerified;
