import { User } from "@/core/profile/user";
import { getUserListFromStore, type SavedUser } from "@/core/profile/user-store";
import { leadsTo } from "./login-address";

/** Records of older versions have their address in another field. */
export const readSavedUser = (saved: SavedUser): User =>
  new User({ ...saved, server: saved.serverUrl || saved.server });

/**
 * The accounts that have logged in on this machine, the last one first.
 *
 * @param server as it was typed; leaves out the accounts of all others
 */
export const listSavedUsers = (server?: string): User[] =>
  getUserListFromStore()
    .map(readSavedUser)
    .filter(({ serverUrl }) => !server || leadsTo(server, serverUrl));
