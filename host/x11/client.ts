/** Calls operations of the X worker from the main thread: `await x11.call("hideWindow", id)`. */
import { EventEmitter } from "node:events";
import {
  MessageChannel,
  type MessagePort,
  receiveMessageOnPort,
  Worker,
} from "node:worker_threads";
import type { XNews } from "./news";
import type { Operations } from "./operations";
import type { XReply } from "./worker";

type Arguments<Name extends keyof Operations> = Parameters<Operations[Name]>;
type Answer<Name extends keyof Operations> = Awaited<ReturnType<Operations[Name]>>;

/**
 * Milliseconds that callSync may block in total, not per wake-up, because the deadline is computed
 * once before its loop.
 */
const patience = 5000;

class XClient {
  #news = new EventEmitter().setMaxListeners(0);
  /**
   * Promises handed out by call(), by id. An entry leaves when its answer arrives or when the
   * worker fails.
   */
  #waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>();
  #lastCall = 0;
  /**
   * A single 32-bit number in memory shared with the worker, so callSync can sleep on it while
   * this thread's event loop stands still.
   */
  #answers = new Int32Array(new SharedArrayBuffer(4));
  #ports: { calls: MessagePort; waitingCalls: MessagePort } | null = null;

  /** Starts the worker in advance; the first call would start it, too. */
  start() {
    this.#ports ??= this.#open();
    return this.#ports;
  }

  call<Name extends keyof Operations>(
    operation: Name,
    ...args: Arguments<Name>
  ): Promise<Answer<Name>> {
    // callSync draws from the same sequence, so no two calls share an id.
    const id = ++this.#lastCall;
    const answer = new Promise<unknown>((resolve, reject) => {
      this.#waiting.set(id, { resolve, reject });
    });
    this.start().calls.postMessage({ id, operation, args });
    return answer as Promise<Answer<Name>>;
  }

  /** Blocks until the answer arrives. Only for functions that are synchronous in Electron. */
  callSync<Name extends keyof Operations>(operation: Name, ...args: Arguments<Name>): Answer<Name> {
    const { waitingCalls } = this.start();
    const id = ++this.#lastCall;
    const end = Date.now() + patience;
    waitingCalls.postMessage({ id, operation, args });
    for (;;) {
      // Has to be read before looking for a message. If the number changes after this load,
      // Atomics.wait finds a value other than `seen` and returns at once. Loaded later, it could
      // already include the change, and the wait would sleep through an answer in the queue.
      const seen = Atomics.load(this.#answers, 0);
      const reply: XReply | undefined = receiveMessageOnPort(waitingCalls)?.message;
      // Skips late answers to calls that have timed out.
      if (reply?.id === id) {
        if ("error" in reply) throw new Error(reply.error);
        return reply.value as Answer<Name>;
      }
      // Looks again without sleeping, since the wanted answer may be queued right behind the late
      // one.
      if (reply) continue;
      // With 1200 ms gone, 3800 remain. Past the deadline the timeout is 0 instead of negative.
      if (Atomics.wait(this.#answers, 0, seen, Math.max(0, end - Date.now())) === "timed-out")
        throw new Error(`The X server gave no answer to ${operation}.`);
    }
  }

  /**
   * Doesn't start the worker, so news can only arrive after start() or a first call. The returned
   * function removes the listener.
   */
  on<Name extends keyof XNews>(name: Name, listener: (news: XNews[Name]) => void): () => void {
    this.#news.on(name, listener);
    return () => this.#news.off(name, listener);
  }

  #open() {
    const calls = new MessageChannel();
    // No listener is attached to this channel, so its answers stay queued until callSync fetches
    // them itself. Listeners can't run while the thread is blocked.
    const waitingCalls = new MessageChannel();
    const worker = new Worker(new URL("./host-x11-worker.mjs", import.meta.url), {
      workerData: {
        calls: calls.port2,
        waitingCalls: waitingCalls.port2,
        answered: this.#answers.buffer,
      },
      transferList: [calls.port2, waitingCalls.port2],
    });
    worker.on("error", (error) => {
      console.error(`The X worker has failed: ${error.message}`);
      for (const { reject } of this.#waiting.values()) reject(error);
      this.#waiting.clear();
    });
    calls.port1.on("message", (message: XReply | { name: string; news: unknown }) => {
      if ("news" in message) {
        this.#news.emit(message.name, message.news);
        return;
      }
      const call = this.#waiting.get(message.id);
      this.#waiting.delete(message.id);
      if ("error" in message) call?.reject(new Error(message.error));
      else call?.resolve(message.value);
    });
    // The worker doesn't keep the process running.
    worker.unref();
    // Attaching a "message" listener makes a port keep the process running, so this must come
    // after the listener above.
    calls.port1.unref();
    waitingCalls.port1.unref();
    return { calls: calls.port1, waitingCalls: waitingCalls.port1 };
  }
}

export const x11 = new XClient();
