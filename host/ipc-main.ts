/** The `ipcMain` module: dispatches the calls of pages to their handlers. */
import { EventEmitter } from "node:events";
import type * as Electron from "electron";
import type { Calls } from "./electron-types";
import type { WebContents } from "./web-contents";

export interface PageFrame {
  readonly url: string;
  readonly origin: string;
  readonly parent: PageFrame | null;
  readonly top: PageFrame;
  isDestroyed(): boolean;
}

export interface InvokeEvent {
  readonly type: "frame";
  readonly sender: WebContents;
  readonly senderFrame: PageFrame;
  readonly frameId: number;
  readonly processId: number;
}

export interface MessageEvent extends InvokeEvent {
  returnValue: unknown;
  reply(channel: string, ...args: unknown[]): void;
}

type Handler = (...args: never[]) => unknown;

function describeCaller(sender: WebContents): InvokeEvent {
  const senderFrame = sender.mainFrame;
  return { type: "frame", sender, senderFrame, frameId: sender.id, processId: sender.id };
}

export class IpcMain extends EventEmitter {
  readonly #handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel))
      throw new Error(`Attempted to register a second handler for '${channel}'`);
    this.#handlers.set(channel, handler);
  }

  handleOnce(channel: string, handler: Handler): void {
    this.handle(channel, (...args) => {
      this.removeHandler(channel);
      return handler(...args);
    });
  }

  removeHandler(channel: string): void {
    this.#handlers.delete(channel);
  }

  async dispatchInvoke(sender: WebContents, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(...([describeCaller(sender), ...args] as never[]));
  }

  dispatchSend(sender: WebContents, channel: string, args: unknown[]): void {
    this.emit(
      channel,
      this.#describeMessage(sender, () => {}),
      ...args,
    );
  }

  /** Resolves when a listener sets `returnValue`, possibly after it has returned. */
  dispatchSendSync(sender: WebContents, channel: string, args: unknown[]): Promise<unknown> {
    return new Promise((resolve, reject) => {
      try {
        const isHeard = this.emit(channel, this.#describeMessage(sender, resolve), ...args);
        if (!isHeard) resolve(undefined);
      } catch (error) {
        reject(error);
      }
    });
  }

  #describeMessage(sender: WebContents, answer: (value: unknown) => void): MessageEvent {
    let returnValue: unknown;
    return {
      ...describeCaller(sender),
      reply: (channel, ...args) => sender.send(channel, ...args),
      get returnValue() {
        return returnValue;
      },
      set returnValue(value) {
        returnValue = value;
        answer(value);
      },
    };
  }
}

export const ipcMain = new IpcMain() satisfies Calls<
  Pick<
    Electron.IpcMain,
    "handle" | "handleOnce" | "removeHandler" | "on" | "once" | "off" | "removeListener"
  >
>;

/** Handlers for calls from the host's own page scripts. */
export const hostCalls = new IpcMain();
