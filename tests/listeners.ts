/**
 * Lists what listens on the page, so that a test sees who never stops. Import it before the modules
 * under test. What ends by itself after one call isn't counted.
 */

import { events } from "@/core/events";
import { bridge } from "@/platform/testing/bridge";
import { ListenerSet } from "@/utils/listener-set";
import { SubscriptionChannel } from "@/utils/subscription-channel";

interface Entry {
  readonly name: string;
  readonly key: readonly unknown[];
}

let entries: readonly Entry[] = [];

const without = (...key: readonly unknown[]): Entry[] =>
  entries.filter((entry) => entry.key.some((part, place) => part !== key[place]));

function add(name: string, ...key: readonly unknown[]): void {
  entries = [...without(...key), { name, key }];
}

function remove(...key: readonly unknown[]): void {
  entries = without(...key);
}

/** By the names of what they wait for. */
export const getListeners = (): readonly string[] => entries.map(({ name }) => name).sort();

// The page: what listens to one of its elements goes with that.
const isCapturing = (options: unknown): boolean =>
  options === true || Object(options).capture === true;

for (const target of [window, document]) {
  const { addEventListener, removeEventListener } = target;
  target.addEventListener = (type: string, listener: never, options?: AddEventListenerOptions) => {
    const key = [target, type, listener, isCapturing(options)];
    if (!options?.once) add(type, ...key);
    options?.signal?.addEventListener("abort", () => remove(...key));
    addEventListener.call(target, type, listener, options);
  };
  target.removeEventListener = (type: string, listener: never, options?: unknown) => {
    remove(target, type, listener, isCapturing(options));
    removeEventListener.call(target, type, listener, isCapturing(options));
  };
}

// The desktop
const push = (name: string) => (listener: unknown) => add(name, name, listener);
const windowEvents = ["Focus", "Blur", "Minimize", "Restore", "Show", "Hide"];
Object.assign(bridge.shellAPI, {
  ...Object.fromEntries(
    windowEvents.map((name) => [`onWindow${name}`, push(`window:event:${name.toLowerCase()}`)]),
  ),
  ipcOff: remove,
});
Object.assign(bridge.shellAPI.ipc, {
  on: new Proxy({}, { get: (_, name) => push(String(name)) }),
});

// Other modules
const { on, off } = events;
events.on = (name, listener) => {
  const id = on.call(events, name, listener as never);
  add(name, id);
  return id;
};
events.off = (...ids) => {
  for (const id of ids) remove(id);
  off.apply(events, [...ids]);
};

const sets: ListenerSet<readonly unknown[]> = ListenerSet.prototype;
const { add: addToSet } = sets;
sets.add = function (listener) {
  const subscription = addToSet.call(this, listener);
  add(String(listener).slice(0, 80), subscription);
  return {
    unsubscribe() {
      remove(subscription);
      subscription.unsubscribe();
    },
  };
};

interface Channel {
  addSubscriber(subscriber: unknown): symbol;
  unsubscribe(ids: symbol | readonly symbol[]): unknown;
}

const channel = SubscriptionChannel.prototype as unknown as Channel;
const { addSubscriber, unsubscribe } = channel;
channel.addSubscriber = function (subscriber) {
  const id = addSubscriber.call(this, subscriber);
  add(id.description ?? "", id);
  return id;
};
channel.unsubscribe = function (ids) {
  for (const id of [ids].flat()) remove(id);
  return unsubscribe.call(this, ids);
};
