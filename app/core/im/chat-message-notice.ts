/** Events for new messages and for the number of unread messages. */
import { ListenerSet, type Subscription } from "@/utils/listener-set";

const newMessages = new ListenerSet<[ids: readonly number[]]>();
const unreadTotal = new ListenerSet<[total: number]>();
let lastTotal = 0;

/** @param ids new messages from other members */
export const emitReceiveNewMessages = (ids: readonly number[]): void => newMessages.call(ids);

export const subscribeReceiveNewMessages = (
  listener: (ids: readonly number[]) => unknown,
): Subscription => newMessages.add(listener);

export function emitUnreadMessagesChange(total: number): void {
  lastTotal = total;
  unreadTotal.call(total);
}

/** Emits the total if it has changed. */
export function tryEmitUnreadMessagesChange(total: number): void {
  if (total !== lastTotal) emitUnreadMessagesChange(total);
}

export const subscribeUnreadMessagesChange = (listener: (total: number) => unknown): Subscription =>
  unreadTotal.add(listener);
