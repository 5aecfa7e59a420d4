import { User } from "@/core/profile/user";
import { getUserListFromStore, type SavedUser } from "@/core/profile/user-store";
import { leadsTo } from "./login-address";

/** Older versions saved the server address in another field. */
export const readSavedUser = (saved: SavedUser): User =>
  new User({ ...saved, server: saved.serverUrl || saved.server });

/**
 * Returns the accounts that have logged in on this computer, the latest first.
 *
 * @param server only return accounts of this server; can be an address as typed by the user
 */
export const listSavedUsers = (server?: string): User[] =>
  getUserListFromStore()
    .map(readSavedUser)
    .filter(({ serverUrl }) => !server || leadsTo(server, serverUrl));
