/** The `ipcRenderer` module. */

import { hostPrefix } from "@host/channel/messages";
import type { Calls } from "@host/electron-types";
import type * as Electron from "electron";
import { invoke, onPush, send, sendSync } from "./connection";

// Electron declares listeners like this, because the arguments depend on the channel.
// biome-ignore lint/suspicious/noExplicitAny: arguments differ from channel to channel
type Listener = (event: any, ...args: any[]) => void;

const listeners = new Map<string, Listener[]>();

onPush((channel, args) => {
  const event = { sender: ipcRenderer, ports: [] };
  for (const listener of listeners.get(channel) ?? []) {
    try {
      listener(event, ...args);
    } catch (error) {
      // Other listeners still have to be called.
      reportError(error);
    }
  }
});

function on(channel: string, listener: Listener): void {
  listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
}

function removeListener(channel: string, listener: Listener): void {
  const known = listeners.get(channel) ?? [];
  const index = known.lastIndexOf(listener);
  const left = known.filter((_, position) => position !== index);
  if (left.length > 0) listeners.set(channel, left);
  else listeners.delete(channel);
}

export const ipcRenderer = {
  on,
  removeListener,
  off: removeListener,
  once: (channel: string, listener: Listener) => {
    const once: Listener = (...args) => {
      removeListener(channel, once);
      listener(...args);
    };
    on(channel, once);
  },
  removeAllListeners: (channel?: string): void => {
    if (channel === undefined) listeners.clear();
    else listeners.delete(channel);
  },
  send: (channel: string, ...args: unknown[]): void => send(channel, args),
  sendSync: (channel: string, ...args: unknown[]): unknown => sendSync(channel, args),
  invoke: async (channel: string, ...args: unknown[]): Promise<unknown> => {
    try {
      return await invoke(channel, args);
    } catch (error) {
      const text = error instanceof Error ? error.message : String(error);
      throw new Error(`Error invoking remote method '${channel}': ${text}`);
    }
  },
} satisfies Calls<
  Pick<
    Electron.IpcRenderer,
    "invoke" | "off" | "on" | "once" | "removeAllListeners" | "removeListener" | "send" | "sendSync"
  >
>;

/** Calls to the host itself. */
export const host = {
  on: (name: string, listener: Listener) => on(`${hostPrefix}${name}`, listener),
  send: (name: string, ...args: unknown[]) => send(`${hostPrefix}${name}`, args),
  sendSync: (name: string, ...args: unknown[]) => sendSync(`${hostPrefix}${name}`, args),
  invoke: (name: string, ...args: unknown[]) => invoke(`${hostPrefix}${name}`, args),
};
