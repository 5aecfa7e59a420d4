import { callAll } from "./call-all";
import {
  type ChannelEvent,
  type ChannelListener,
  type ChannelOptions,
  type ChannelSubscriptionId,
  EVENT_ANY,
  SubscriptionChannel,
} from "./subscription-channel";

export { type ChannelEvent, type ChannelSubscriptionId, EVENT_ANY };

export interface EventChannelOptions extends ChannelOptions {
  /**
   * If the first published argument is a function, calls it with each event to get its value.
   * Default: true.
   */
  readonly dynamicParams?: boolean;
  /** Passes the event to listeners as the first argument. */
  readonly passEventToListener?: boolean;
}

/** Arguments to publish. The first one can be a function of the event. */
export type PublishedArgs<Args extends readonly unknown[]> =
  | Args
  | (Args extends readonly [infer First, ...infer Rest]
      ? [firstOf: (event: ChannelEvent) => First, ...Rest]
      : never);

/**
 * Publishes events in batches: several changes within a short time cause one notification per
 * event, with the latest arguments.
 *
 * @typeParam Args published arguments
 * @typeParam Heard arguments of listeners, if they begin with the event
 */
export class EventChannel<
  Args extends readonly unknown[] = readonly unknown[],
  Heard extends readonly unknown[] = Args,
> extends SubscriptionChannel<readonly unknown[]> {
  private readonly dynamicParams: boolean;
  private readonly passEventToListener: boolean;

  constructor({
    dynamicParams = true,
    passEventToListener = false,
    ...options
  }: EventChannelOptions = {}) {
    super(options);
    this.dynamicParams = dynamicParams;
    this.passEventToListener = passEventToListener;
  }

  subscribe(event: ChannelEvent, listener: (...args: Heard) => unknown): ChannelSubscriptionId {
    return this.addSubscriber({ event, listener: listener as ChannelListener });
  }

  subscribeSome(
    events: readonly ChannelEvent[],
    listener: (...args: Heard) => unknown,
  ): ChannelSubscriptionId {
    return this.addSubscriber({ events: [...events], listener: listener as ChannelListener });
  }

  subscribeAny(listener: (...args: Heard) => unknown): ChannelSubscriptionId {
    return this.subscribe(EVENT_ANY, listener);
  }

  publish(events: ChannelEvent | readonly ChannelEvent[], ...args: PublishedArgs<Args>): void {
    for (const event of [events].flat()) this.addPublication(event, args);
    this.tryNotifySubscribers();
  }

  /** Notifies listeners immediately, without waiting for the batch. */
  publishNow(events: ChannelEvent | readonly ChannelEvent[], ...args: PublishedArgs<Args>): void {
    this.deliver(
      new Map([events].flat().flatMap((event) => (event === EVENT_ANY ? [] : [[event, args]]))),
    );
  }

  protected deliver(batch: ReadonlyMap<ChannelEvent, readonly unknown[]>): void {
    callAll(
      [...batch].map(
        ([event, args]) =>
          () =>
            this.deliverEvent(event, args),
      ),
    );
  }

  private deliverEvent(event: ChannelEvent, published: readonly unknown[]): void {
    const ids = new Set([
      ...(this.getSubscription(EVENT_ANY) ?? []),
      ...(this.getSubscription(event) ?? []),
    ]);
    if (ids.size === 0) return;
    const [first, ...rest] = published;
    const values =
      this.dynamicParams && typeof first === "function" ? [first(event), ...rest] : published;
    const args = this.passEventToListener ? [event, ...values] : values;
    callAll([...ids].map((id) => () => this.getSubscriber(id)?.listener(...args)));
  }
}

/** Shared channel that notifies 500 ms after the last change. */
export const delayChannel = new EventChannel();
