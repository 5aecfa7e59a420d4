/** What is unread and what has just come, for everybody who shows or sounds it. */
import { callAll } from "@/utils/call-all";

export interface NoticeSubscription {
  unsubscribe(): void;
}

class NoticeStream<Value> {
  private readonly listeners = new Set<{ readonly listener: (value: Value) => unknown }>();

  emit(value: Value): void {
    callAll(
      [...this.listeners].map(
        ({ listener }) =>
          () =>
            listener(value),
      ),
    );
  }

  subscribe(listener: (value: Value) => unknown): NoticeSubscription {
    const entry = { listener };
    this.listeners.add(entry);
    return { unsubscribe: () => this.listeners.delete(entry) };
  }
}

const newMessages = new NoticeStream<readonly number[]>();
const unreadTotal = new NoticeStream<number>();
let lastTotal = 0;

/** @param ids of messages from others that have just come */
export const emitReceiveNewMessages = (ids: readonly number[]): void => newMessages.emit(ids);

export const subscribeReceiveNewMessages = (
  listener: (ids: readonly number[]) => unknown,
): NoticeSubscription => newMessages.subscribe(listener);

export function emitUnreadMessagesChange(total: number): void {
  lastTotal = total;
  unreadTotal.emit(total);
}

/** Emits a total that differs from the last one. */
export function tryEmitUnreadMessagesChange(total: number): void {
  if (total !== lastTotal) emitUnreadMessagesChange(total);
}

export const subscribeUnreadMessagesChange = (
  listener: (total: number) => unknown,
): NoticeSubscription => unreadTotal.subscribe(listener);
