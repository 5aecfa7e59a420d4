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
  /** The field whose value is a record's key. */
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

/** Tells subscribers which records changed: once per batch, with the latest record of each key. */
export class DataChannel<Item extends object> extends SubscriptionChannel<Item> {
  readonly key: string;

  constructor({ key = "id", ...options }: DataChannelOptions = {}) {
    super(options);
    this.key = key;
  }

  /** The listener gets the record. */
  subscribe(key: ChannelEvent, listener: (item: Item) => unknown): ChannelSubscriptionId {
    return this.add({ event: key }, listener);
  }

  /** The listener gets a list as long as the keys, with nothing for those that didn't change. */
  subscribeSome(
    keys: readonly ChannelEvent[],
    listener: (items: readonly (Item | undefined)[]) => unknown,
  ): ChannelSubscriptionId {
    return this.add({ events: [...keys] }, listener);
  }

  /** The listener gets all records that changed. */
  subscribeAny(listener: (items: readonly Item[]) => unknown): ChannelSubscriptionId {
    return this.add({ event: EVENT_ANY }, listener);
  }

  publish(items: Item | readonly Item[]): void {
    this.addItems(items);
    this.tryNotifySubscribers();
  }

  /** Delivers these records at once, together with what waits already. */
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
    if (!isListener(listener)) throw new TypeError("A subscriber needs a function to call.");
    return this.addSubscriber({ ...keys, listener });
  }

  private addItems(items: Item | readonly Item[]): void {
    for (const item of [items].flat() as Item[]) this.addPublication(this.keyOf(item), item);
  }

  private keyOf(item: object): ChannelEvent {
    return Reflect.get(item, this.key);
  }
}
