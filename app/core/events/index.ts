/**
 * The page's event bus. Listeners are called synchronously, and their errors are thrown to the
 * emitter.
 */
import { callAll } from "@/utils/call-all";
import { DEBUG_I, DEBUG_V } from "@/utils/debug";
import { briefForLog } from "@/utils/log-brief";

/**
 * Arguments of the events by name. Modules that own events add them:
 * `declare module "@/core/events" { interface EventMap { "chat.opened": [chat: Chat] } }`
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the modules that own events
export interface EventMap {}

export type EventArgs<Name extends string> = Name extends keyof EventMap
  ? EventMap[Name] extends unknown[]
    ? EventMap[Name]
    : never
  : unknown[];

/** Identifies a subscription for `off`. */
export type EventSubscriptionId = symbol;

interface Subscription {
  readonly id: EventSubscriptionId;
  readonly name: string;
  readonly listener: (...args: unknown[]) => unknown;
  readonly isOnce: boolean;
}

export class Events {
  private readonly eventsMap = new Map<EventSubscriptionId, Subscription>();
  private readonly listeners = new Map<string, readonly Subscription[]>();

  on<Name extends string>(
    name: Name,
    listener: (...args: EventArgs<Name>) => unknown,
  ): EventSubscriptionId {
    return this.add("on", name, listener as Subscription["listener"], false);
  }

  /** Like `on`, but only for the next event. */
  once<Name extends string>(
    name: Name,
    listener: (...args: EventArgs<Name>) => unknown,
  ): EventSubscriptionId {
    return this.add("once", name, listener as Subscription["listener"], true);
  }

  /** Removes subscriptions. Ignores empty and unknown ids. */
  off(...ids: readonly (EventSubscriptionId | null | undefined)[]): void {
    for (const id of ids) {
      const subscription = id && this.eventsMap.get(id);
      if (!subscription) continue;
      this.remove(subscription);
      logSubscription("off", subscription);
    }
  }

  emit<Name extends string>(name: Name, ...args: EventArgs<Name>): void {
    for (const subscription of this.listeners.get(name) ?? []) {
      if (subscription.isOnce) {
        // If an earlier listener has emitted the event again, this one was called already.
        if (!this.eventsMap.has(subscription.id)) continue;
        this.remove(subscription);
      }
      subscription.listener(...args);
    }
    if (!DEBUG_I) return;
    console.collapse("EVENT", "orangeBg", "emit", "orangePale", name, "");
    console.log("args: ", briefForLog(args));
    console.trace("stacktrace");
    console.groupEnd();
  }

  private add(
    operation: string,
    name: string,
    listener: Subscription["listener"],
    isOnce: boolean,
  ): EventSubscriptionId {
    const subscription = { id: Symbol(name), name, listener, isOnce };
    this.eventsMap.set(subscription.id, subscription);
    this.listeners.set(name, [...(this.listeners.get(name) ?? []), subscription]);
    logSubscription(operation, subscription);
    return subscription.id;
  }

  private remove({ id, name }: Subscription): void {
    this.eventsMap.delete(id);
    const rest = (this.listeners.get(name) ?? []).filter((subscription) => subscription.id !== id);
    if (rest.length > 0) this.listeners.set(name, rest);
    else this.listeners.delete(name);
  }
}

function logSubscription(operation: string, subscription: Subscription): void {
  if (!DEBUG_V) return;
  console.collapse("EVENT", "orangeBg", operation, "orangePale", subscription.name, "");
  console.trace("event", subscription);
  console.groupEnd();
}

export const events = new Events();
export default events;

/** Ends a subscription, a service or the like. */
export type Stop = () => void;

/** Combines several functions and event subscriptions into one that ends them in reverse order. */
export const asStop =
  (...begun: readonly (Stop | EventSubscriptionId | { unsubscribe(): void })[]): Stop =>
  () =>
    callAll(
      begun.toReversed().map((one) => () => {
        if (typeof one === "symbol") events.off(one);
        else if (typeof one === "function") one();
        else one.unsubscribe();
      }),
    );
