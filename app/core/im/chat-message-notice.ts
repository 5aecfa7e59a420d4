/** What is unread and what has just come, for everybody who shows or sounds it. */
import { ListenerSet, type Subscription } from "@/utils/listener-set";

const newMessages = new ListenerSet<[ids: readonly number[]]>();
const unreadTotal = new ListenerSet<[total: number]>();
let lastTotal = 0;

/** @param ids of messages from others that have just come */
export const emitReceiveNewMessages = (ids: readonly number[]): void => newMessages.call(ids);

export const subscribeReceiveNewMessages = (
  listener: (ids: readonly number[]) => unknown,
): Subscription => newMessages.add(listener);

export function emitUnreadMessagesChange(total: number): void {
  lastTotal = total;
  unreadTotal.call(total);
}

/** Emits a total that differs from the last one. */
export function tryEmitUnreadMessagesChange(total: number): void {
  if (total !== lastTotal) emitUnreadMessagesChange(total);
}

export const subscribeUnreadMessagesChange = (listener: (total: number) => unknown): Subscription =>
  unreadTotal.add(listener);
