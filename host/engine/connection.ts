/** Connection to the browser's debugging protocol, over two inherited pipes. */
import type { Readable, Writable } from "node:stream";
import type { Commands, Events } from "./protocol";

type Listener<Name extends keyof Events> = (event: Events[Name]) => void;
type AnyListener = (event: never) => void;

/** A debugging session: one page, or the browser itself. */
export class EngineSession {
  readonly #listeners = new Map<string, Set<AnyListener>>();

  constructor(
    private readonly connection: EngineConnection,
    readonly id?: string,
  ) {}

  send<Name extends keyof Commands>(
    method: Name,
    params?: Commands[Name]["params"],
  ): Promise<Commands[Name]["result"]> {
    return this.connection.send(method, params, this.id);
  }

  on<Name extends keyof Events>(name: Name, listener: Listener<Name>): void {
    const listeners = this.#listeners.get(name) ?? new Set();
    this.#listeners.set(name, listeners.add(listener as AnyListener));
  }

  once<Name extends keyof Events>(name: Name, listener: Listener<Name>): void {
    const once: Listener<Name> = (event) => {
      this.#listeners.get(name)?.delete(once as AnyListener);
      listener(event);
    };
    this.on(name, once);
  }

  /** The session of a frame inside this page, by the id from "Target.attachedToTarget". */
  child(id: string): EngineSession {
    return this.connection.session(id);
  }

  forgetChild(id: string): void {
    this.connection.forget(id);
  }

  handleEvent(name: string, event: unknown): void {
    // Copied, because listeners can add or remove others.
    for (const listener of [...(this.#listeners.get(name) ?? [])]) listener(event as never);
  }
}

interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  sessionId?: string;
  result?: unknown;
  error?: { message: string };
}

interface Waiting {
  method: string;
  sessionId?: string;
  resolve(result: never): void;
  reject(error: Error): void;
}

export class EngineConnection {
  readonly browser = new EngineSession(this);
  readonly #sessions = new Map<string, EngineSession>();
  readonly #waiting = new Map<number, Waiting>();
  #lastId = 0;
  #isClosed = false;

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    let parts: Buffer[] = [];
    input.on("data", (data: Buffer) => {
      let start = 0;
      for (let end = data.indexOf(0); end >= 0; end = data.indexOf(0, start)) {
        parts.push(data.subarray(start, end));
        this.#receive(JSON.parse(Buffer.concat(parts).toString()));
        parts = [];
        start = end + 1;
      }
      if (start < data.length) parts.push(data.subarray(start));
    });
    input.on("close", () => this.#close());
    // Writing fails when the browser has ended.
    output.on("error", () => this.#close());
  }

  session(id: string): EngineSession {
    const session = this.#sessions.get(id) ?? new EngineSession(this, id);
    this.#sessions.set(id, session);
    return session;
  }

  /** Rejects the pending commands of a session that has ended. */
  forget(id: string): void {
    this.#sessions.delete(id);
    for (const [number, { method, sessionId, reject }] of this.#waiting) {
      if (sessionId !== id) continue;
      this.#waiting.delete(number);
      reject(new Error(`${method}: Target closed`));
    }
  }

  send<Name extends keyof Commands>(
    method: Name,
    params: Commands[Name]["params"] = {},
    sessionId?: string,
  ): Promise<Commands[Name]["result"]> {
    if (this.#isClosed) return Promise.reject(new Error("The browser has ended."));
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      this.#waiting.set(id, { method, sessionId, resolve, reject });
      this.output.write(`${JSON.stringify({ id, method, params, sessionId })}\0`);
    });
  }

  #receive(message: Message) {
    if (message.id === undefined) {
      const session = message.sessionId ? this.#sessions.get(message.sessionId) : this.browser;
      if (message.method) session?.handleEvent(message.method, message.params);
      return;
    }
    const call = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`));
    else call?.resolve(message.result as never);
  }

  #close() {
    this.#isClosed = true;
    for (const { reject } of this.#waiting.values()) reject(new Error("The browser has ended."));
    this.#waiting.clear();
  }
}
