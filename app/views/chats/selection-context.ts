/** Selection of several messages in a chat. Not available outside a chat view. */
import { createContext, use, useCallback, useSyncExternalStore } from "react";
import { EventChannel } from "@/utils/event-channel";

/**
 * The selected messages. Subscribers are only notified of changes to their own message, because a
 * chat can show thousands.
 */
export class MessageChoice {
  private readonly channel = new EventChannel<[]>();
  private ids: ReadonlySet<number>;

  constructor(first: readonly number[] = []) {
    this.ids = new Set(first);
  }

  /** Ids of the selected messages. Each change creates a new set. */
  get chosen(): ReadonlySet<number> {
    return this.ids;
  }

  toggle(id: number): void {
    const changed = new Set(this.ids);
    if (!changed.delete(id)) changed.add(id);
    this.ids = changed;
    this.channel.publishNow(id);
  }

  /** @param id only notify of changes to this message */
  subscribe(listener: () => void, id?: number): () => void {
    const { channel } = this;
    const subscription =
      id === undefined ? channel.subscribeAny(listener) : channel.subscribe(id, listener);
    return () => {
      channel.unsubscribe(subscription);
    };
  }
}

export interface SelectionState {
  /** Set while messages are being selected. */
  readonly choice?: MessageChoice | null;
  /** Starts selecting, optionally with a first message. Undefined if messages can't be selected. */
  readonly startMultiSelection?: (messageID?: number) => void;
}

const SelectionContext = createContext<SelectionState>({});

export default SelectionContext;

const ignore = (): void => {};

/** Returns whether a message is selected, or null while selecting is off. */
export function useIsChosen(messageID: number): boolean | null {
  const { choice } = use(SelectionContext);
  const subscribe = useCallback(
    (listener: () => void) => choice?.subscribe(listener, messageID) ?? ignore,
    [choice, messageID],
  );
  return useSyncExternalStore(subscribe, () => choice?.chosen.has(messageID) ?? null);
}
