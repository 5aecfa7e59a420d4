/**
 * The session's way to the members. Their store sends requests to the server and so builds on the
 * session; it registers here when it starts.
 */
import type { Stop } from "@/core/events";
import type { MembersStore } from "@/core/members/members-store";

let store: MembersStore | undefined;

export function linkMembersStore(started: MembersStore): Stop {
  store = started;
  return () => {
    store = undefined;
  };
}

export function getMembersStore(): MembersStore {
  if (!store) throw new Error("The members' store has not been started.");
  return store;
}
