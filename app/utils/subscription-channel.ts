import { QuietTimer } from "./quiet-timer";

export type ChannelEvent = string | number | symbol;

/** Subscribes to all events. Can't be published. */
export const EVENT_ANY: unique symbol = Symbol("*");

/** Identifies a subscription for unsubscribing. */
export type ChannelSubscriptionId = symbol;

export type ChannelListener = (...args: readonly unknown[]) => unknown;

export type Subscriber =
  | { readonly event: ChannelEvent; readonly listener: ChannelListener }
  | { readonly events: readonly ChannelEvent[]; readonly listener: ChannelListener };

export interface ChannelOptions {
  /** Time without publications before they are delivered, in milliseconds. */
  readonly delayTime?: number;
  /** Maximum delay in milliseconds. Unlimited by default. */
  readonly longestWait?: number;
}

const nameOf = (event: ChannelEvent): string =>
  typeof event === "symbol" ? (event.description ?? "") : String(event);

const eventsOf = (subscriber: Subscriber): readonly ChannelEvent[] =>
  "events" in subscriber ? subscriber.events : [subscriber.event];

/**
 * Collects the latest publication of each event, and delivers all of them together after a pause.
 * Subclasses define the publications and the arguments of listeners.
 */
export abstract class SubscriptionChannel<Publication> {
  private readonly subscribers = new Map<ChannelSubscriptionId, Subscriber>();
  private readonly subscriptions = new Map<ChannelEvent, Set<ChannelSubscriptionId>>();
  private publications = new Map<ChannelEvent, Publication>();
  private readonly timer: QuietTimer;
  private publicationCount = 0;

  constructor({ delayTime = 500, longestWait }: ChannelOptions = {}) {
    this.timer = new QuietTimer(() => this.notifySubscribers(), { pause: delayTime, longestWait });
  }

  /** Number of publications so far, including waiting ones. */
  get changeCount(): number {
    return this.publicationCount;
  }

  /** Removes one or several subscriptions. Returns whether they existed. */
  unsubscribe(id: ChannelSubscriptionId): boolean;
  unsubscribe(ids: readonly ChannelSubscriptionId[]): boolean[];
  unsubscribe(ids: ChannelSubscriptionId | readonly ChannelSubscriptionId[]): boolean | boolean[];
  unsubscribe(ids: ChannelSubscriptionId | readonly ChannelSubscriptionId[]): boolean | boolean[] {
    if (typeof ids !== "symbol") return ids.map((id) => this.unsubscribe(id));
    const subscriber = this.subscribers.get(ids);
    if (!subscriber) return false;
    this.subscribers.delete(ids);
    for (const event of eventsOf(subscriber)) {
      const listening = this.subscriptions.get(event);
      listening?.delete(ids);
      if (listening?.size === 0) this.subscriptions.delete(event);
    }
    return true;
  }

  /** Removes all subscriptions. */
  clear(): void {
    this.subscribers.clear();
    this.subscriptions.clear();
  }

  /** Discards waiting publications and removes all subscriptions. */
  reset(): void {
    this.clearPublications();
    this.clear();
  }

  clearPublications(): void {
    this.timer.cancel();
    this.publications.clear();
  }

  getSubscription(event: ChannelEvent): ReadonlySet<ChannelSubscriptionId> | undefined {
    return this.subscriptions.get(event);
  }

  getSubscriber(id: ChannelSubscriptionId): Subscriber | undefined {
    return this.subscribers.get(id);
  }

  protected addSubscriber(subscriber: Subscriber): ChannelSubscriptionId {
    const events = eventsOf(subscriber);
    const id = Symbol(events.map(nameOf).join(" "));
    this.subscribers.set(id, subscriber);
    for (const event of events) {
      const listening = this.subscriptions.get(event);
      if (listening) listening.add(id);
      else this.subscriptions.set(event, new Set([id]));
    }
    return id;
  }

  /** Adds a publication to the next batch. Replaces an earlier one of the same event. */
  protected addPublication(event: ChannelEvent, publication: Publication): void {
    if (event === EVENT_ANY) return;
    this.publications.set(event, publication);
    this.publicationCount += 1;
  }

  /** Restarts the delay. */
  protected tryNotifySubscribers(): void {
    this.timer.restart();
  }

  /** Delivers the batch. Publications by listeners are added to the next one. */
  protected notifySubscribers(): void {
    const batch = this.publications;
    this.publications = new Map();
    this.timer.cancel();
    if (batch.size > 0) this.deliver(batch);
  }

  protected abstract deliver(batch: ReadonlyMap<ChannelEvent, Publication>): void;
}
