/** Event for colleagues who log out. */
import { type EventSubscriptionId, events } from "@/core/events";
import type { Member } from "@/core/profile/member";

const LOGOUT = "member.logout";

declare module "@/core/events" {
  interface EventMap {
    "member.logout": [member: Member];
  }
}

export const onMemberLogout = (listener: (member: Member) => unknown): EventSubscriptionId =>
  events.on(LOGOUT, listener);

export const emitMemberLogout = (member: Member): void => events.emit(LOGOUT, member);
