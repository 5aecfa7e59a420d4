/** Checks whether the user can hold meetings, and finds the meeting window. */
import { chatsStore } from "@/core/im/chats-store";
import { getCurrentUser } from "@/core/profile";
import { VersionSupport } from "@/core/server/feature-versions";
import { bringToFront } from "@/core/ui/open-child-window";
import platform from "@/platform";
import { getTargetWindow } from "@/window-bridge";

export const jitsiWindowID = "jitsimeet";

/** Domain of the conference server, which the chat server provides. */
export function getConferenceDomain(): string | undefined {
  const domain = getCurrentUser()?.conference?.domain;
  return typeof domain === "string" && domain !== "" ? domain : undefined;
}

/** Returns whether the user can start a meeting, in the given chat if there is one. */
export function canUseConference(cgid?: string): boolean {
  if (!platform.isDesktop || !getConferenceDomain()) return false;
  if (!getCurrentUser()?.isVersionSupport(VersionSupport.jitsiConference)) return false;
  const chat = cgid === undefined ? undefined : chatsStore.getChat(cgid, false);
  if (!chat) return true;
  const isClosed = chat.isArchived || chat.isDeleted || chat.isDismissed || chat.isMerged;
  return !isClosed && !(chat.isBot || chat.isNotification || chat.isPrivate || chat.isRobot);
}

export function assertConferenceAllowed(): void {
  if (!canUseConference()) throw new Error("ACTION_NOT_ALLOWED");
}

function findConferenceWindow(): Window | undefined {
  const present = getTargetWindow(jitsiWindowID);
  return present?.closed ? undefined : present;
}

export const checkConferenceWindowOpen = (): boolean => findConferenceWindow() !== undefined;

export function openConferenceWindow(): void {
  const present = findConferenceWindow();
  if (present) bringToFront(present).catch(console.error);
}
