/**
 * Views that are used by both the main window and the history window (messages, chats, people,
 * files) access stores through this object. The history window has no stores of its own and uses
 * those of the main window.
 *
 * Such a view calls `chathistoryAPI.chatsStore` instead of importing the store, and only imports
 * types and pure functions from `app/core`. Other functions that it needs are added to the list in
 * `./fill.ts`.
 */
import type { ownMembers } from "./fill";

export type ChathistoryAPI = Readonly<typeof ownMembers>;

/**
 * Set when the page starts. Only access it while rendering or in event handlers, not while modules
 * are loading.
 */
export let chathistoryAPI: ChathistoryAPI;

export function fillChathistoryAPI(members: ChathistoryAPI): void {
  chathistoryAPI = members;
}
