/**
 * Views that both the main window and the history window draw (messages, chats, people, files) read from
 * this one object. The history window has no stores of its own: its opener hands it the main window's.
 *
 * So such a view calls `chathistoryAPI.chatsStore` where others import the store, and imports only types
 * and pure functions from `app/core`. Whatever else it needs is added to the list in `./fill.ts`.
 */
import type { ownMembers } from "./fill";

export type ChathistoryAPI = Readonly<typeof ownMembers>;

/** Filled when the page starts. Read it when drawing or in an event, not while modules load. */
export let chathistoryAPI: ChathistoryAPI;

export function fillChathistoryAPI(members: ChathistoryAPI): void {
  chathistoryAPI = members;
}
