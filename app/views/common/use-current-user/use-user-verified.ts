import { isUserVerified } from "@/core/profile";
import { useUserFact } from "./use-user-fact";

/** Returns whether a user is logged in, also during a short connection loss. */
const useUserVerified = (): boolean => useUserFact(isUserVerified);

export default useUserVerified;
