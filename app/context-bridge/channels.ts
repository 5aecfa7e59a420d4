/** Typed calls and subscriptions between the page bridge and the main process. */
import { ipcRenderer } from "electron";
import type { Reply } from "@/constants/channel-data";
import type {
  Answer,
  Arguments,
  AsyncChannel,
  OneWayChannel,
  Payload,
  PushChannel,
  SyncChannel,
} from "@/constants/channels";
import { rebuildError } from "@/utils/error-data";

function open<T>(reply: Reply<T>): T {
  if ("error" in reply) throw rebuildError(reply.error);
  return reply.value;
}

/** Creates the page's function for an asynchronous channel. */
export const asks =
  <C extends AsyncChannel>(channel: C) =>
  async (...args: Arguments<C>): Promise<Answer<C>> =>
    open(await ipcRenderer.invoke(channel, ...args));

/** Creates the page's function for a synchronous channel. */
export const asksNow =
  <C extends SyncChannel>(channel: C) =>
  (...args: Arguments<C>): Answer<C> =>
    open(ipcRenderer.sendSync(channel, ...args));

export const tells =
  <C extends OneWayChannel>(channel: C) =>
  (...args: Arguments<C>): void =>
    ipcRenderer.send(channel, ...args);

/** Replaces Electron's own event object, which would give the page access to all channels. */
export interface PushEvent {
  readonly type: string;
}

interface Subscription {
  readonly listener: unknown;
  deliver(payload: unknown[]): void;
}

const subscriptions = new Map<string, Subscription[]>();

function deliver(channel: string, payload: unknown[]): void {
  for (const subscription of [...(subscriptions.get(channel) ?? [])]) {
    try {
      subscription.deliver(payload);
    } catch (error) {
      reportError(error);
    }
  }
}

export function subscribe<C extends PushChannel>(
  channel: C,
  listener: (event: PushEvent, ...payload: Payload<C>) => void,
): void {
  const present = subscriptions.get(channel) ?? [];
  present.push({
    listener,
    deliver: (payload: Payload<C>) => listener({ type: channel }, ...payload),
  });
  if (subscriptions.has(channel)) return;
  subscriptions.set(channel, present);
  ipcRenderer.on(channel, (_event, ...payload) => deliver(channel, payload));
}

/** Removes the latest subscription of the listener, if there is one. */
export function unsubscribe(
  channel: string,
  listener: (event: PushEvent, ...payload: never[]) => void,
): void {
  const present = subscriptions.get(channel) ?? [];
  const index = present.findLastIndex((subscription) => subscription.listener === listener);
  if (index >= 0) present.splice(index, 1);
}

/** Creates the page's function that subscribes to a channel. */
export const subscribes =
  <C extends PushChannel>(channel: C) =>
  (listener: (event: PushEvent, ...payload: Payload<C>) => void): void =>
    subscribe(channel, listener);
