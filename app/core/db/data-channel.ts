import { callAll } from "@/utils/call-all";
import {
  type ChannelEvent,
  type ChannelListener,
  type ChannelOptions,
  type ChannelSubscriptionId,
  EVENT_ANY,
  type Subscriber,
  SubscriptionChannel,
} from "@/utils/subscription-channel";

export interface DataChannelOptions extends ChannelOptions {
  /** Name of the field that contains a record's key. */
  readonly key?: string;
}

const isListener = (listener: unknown): listener is ChannelListener =>
  typeof listener === "function";

function argumentFor<Item>(
  subscriber: Subscriber,
  batch: ReadonlyMap<ChannelEvent, Item>,
  all: readonly Item[],
): readonly Item[] | readonly (Item | undefined)[] | Item | undefined {
  const [first, ...others] = "events" in subscriber ? subscriber.events : [subscriber.event];
  if (first === EVENT_ANY) return all;
  if (!("events" in subscriber)) return first === undefined ? undefined : batch.get(first);
  return first === undefined ? [] : [first, ...others].map((key) => batch.get(key));
}

/**
 * Notifies subscribers of changed records in batches. Each batch contains the latest version of a
 * record.
 */
export class DataChannel<Item extends object> extends SubscriptionChannel<Item> {
  readonly key: string;

  constructor({ key = "id", ...options }: DataChannelOptions = {}) {
    super(options);
    this.key = key;
  }

  /** Calls the listener with the changed record. */
  subscribe(key: ChannelEvent, listener: (item: Item) => unknown): ChannelSubscriptionId {
    return this.add({ event: key }, listener);
  }

  /** Calls the listener with a list in the order of the keys. Unchanged records are undefined. */
  subscribeSome(
    keys: readonly ChannelEvent[],
    listener: (items: readonly (Item | undefined)[]) => unknown,
  ): ChannelSubscriptionId {
    return this.add({ events: [...keys] }, listener);
  }

  /** Calls the listener with all changed records. */
  subscribeAny(listener: (items: readonly Item[]) => unknown): ChannelSubscriptionId {
    return this.add({ event: EVENT_ANY }, listener);
  }

  publish(items: Item | readonly Item[]): void {
    this.addItems(items);
    this.tryNotifySubscribers();
  }

  /** Notifies subscribers immediately, including waiting changes. */
  publishNow(items: Item | readonly Item[]): void {
    this.addItems(items);
    this.notifySubscribers();
  }

  protected deliver(batch: ReadonlyMap<ChannelEvent, Item>): void {
    const ids = new Set(this.getSubscription(EVENT_ANY));
    for (const key of batch.keys()) {
      for (const id of this.getSubscription(key) ?? []) ids.add(id);
    }
    const all = [...batch.values()];
    callAll(
      [...ids].map((id) => () => {
        const subscriber = this.getSubscriber(id);
        subscriber?.listener(argumentFor(subscriber, batch, all));
      }),
    );
  }

  private add(
    keys: { event: ChannelEvent } | { events: readonly ChannelEvent[] },
    listener: unknown,
  ): ChannelSubscriptionId {
    if (!isListener(listener)) throw new TypeError("A subscription needs a callback function.");
    return this.addSubscriber({ ...keys, listener });
  }

  private addItems(items: Item | readonly Item[]): void {
    for (const item of [items].flat() as Item[]) this.addPublication(this.keyOf(item), item);
  }

  private keyOf(item: object): ChannelEvent {
    return Reflect.get(item, this.key);
  }
}
