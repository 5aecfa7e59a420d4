/** Lets people choose several messages of a chat. Outside a chat view nothing can be chosen. */
import { createContext, use, useCallback, useSyncExternalStore } from "react";
import { EventChannel } from "@/utils/event-channel";

/** The messages that are chosen. Each hears only of its own tick: a chat shows thousands. */
export class MessageChoice {
  private readonly channel = new EventChannel<[]>();
  private ids: ReadonlySet<number>;

  constructor(first: readonly number[] = []) {
    this.ids = new Set(first);
  }

  /** The messages' ids; another set after each change. */
  get chosen(): ReadonlySet<number> {
    return this.ids;
  }

  toggle(id: number): void {
    const changed = new Set(this.ids);
    if (!changed.delete(id)) changed.add(id);
    this.ids = changed;
    this.channel.publishNow(id);
  }

  /** @param id the message; any unless set */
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
  /** Present while messages are being chosen. */
  readonly choice?: MessageChoice | null;
  /** Begins with a message. Absent where nothing can be chosen. */
  readonly startMultiSelection?: (messageID?: number) => void;
}

const SelectionContext = createContext<SelectionState>({});

export default SelectionContext;

const ignore = (): void => {};

/** Whether a message is chosen; null while nothing is being chosen. */
export function useIsChosen(messageID: number): boolean | null {
  const { choice } = use(SelectionContext);
  const subscribe = useCallback(
    (listener: () => void) => choice?.subscribe(listener, messageID) ?? ignore,
    [choice, messageID],
  );
  return useSyncExternalStore(subscribe, () => choice?.chosen.has(messageID) ?? null);
}
