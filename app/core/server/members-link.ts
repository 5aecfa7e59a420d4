/**
 * Gives the session access to the members' store. The store imports the session, so it can't be
 * imported here and registers itself when it starts.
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
