/**
 * Shows a call in the open chat as a card above the messages. Calls without a chat in the user's list
 * are shown on all pages.
 */
import { displayRemove, displayShow } from "@/components/display";
import type { Conference } from "@/core/conference/conference";
import { conferenceStore, onConferenceUpdate } from "@/core/conference/conference-store";
import { asStop, type Stop } from "@/core/events";
import { getActiveChatGid, isOpenedActiveChat } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { onRoutePathChange } from "@/core/ui/router";
import { boundsOf } from "@/utils/page-zoom";

const LAYER = "conference-invite";
const DEFAULT_PLACE = { top: 60, right: 20 };

/** Returns the position of the card: the upper right corner of the messages. */
function findPlace(): { readonly top: number; readonly right: number } {
  const bodies = [...document.querySelectorAll<HTMLElement>(".app-chat-body")];
  const shown = bodies.find((body) => body.checkVisibility());
  if (!shown) return DEFAULT_PLACE;
  const { top, right } = boundsOf(shown);
  return { top: top + 15, right: document.body.clientWidth - right + 20 };
}

function isOutsideChats({ cgid = "" }: Conference): boolean {
  const chat = chatsStore.getChat(cgid);
  // Public groups that the user only looks at are marked as deleted.
  return !chat || chat.isDeleted;
}

function findCall(): Conference | undefined {
  const gid = getActiveChatGid();
  const isOpen = gid !== null && isOpenedActiveChat(gid);
  const call = isOpen ? conferenceStore.getChatInvitedConference(gid) : undefined;
  return call ?? [...conferenceStore.invitedConferenceMap.values()].find(isOutsideChats);
}

export async function showChatConferenceInviteCard(conference: Conference): Promise<void> {
  // The card is loaded at the first call.
  const { default: ConferenceInviteCard } = await import("./conference-invite-card");
  if (findCall()?.number !== conference.number) return;
  const chat = chatsStore.getChat(conference.cgid ?? "");
  displayShow({
    id: LAYER,
    zIndex: 1000,
    backdrop: false,
    role: "alertdialog",
    className: "layer",
    style: { position: "fixed", ...findPlace() },
    content: <ConferenceInviteCard conference={conference} hideBrief={chat?.isOne2One ?? false} />,
  });
}

function refresh(): void {
  const call = findCall();
  if (call) void showChatConferenceInviteCard(call);
  else displayRemove(LAYER);
}

export const initChatConferenceInviteCard = (): Stop =>
  asStop(onConferenceUpdate(refresh), onRoutePathChange(refresh));
