/** Fetches the messages that were missed while offline, and retries until the server replies. */
import type { RawValues } from "@/core/db/entity";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import type { MethodParams, ServerMethod } from "@/core/server/server-methods";
import { delay } from "@/utils/delay";
import { IdleTaskList } from "@/utils/idle-task-list";
import { isRecord } from "@/utils/is-record";
import { SyncPoint } from "./sync-point";

const IDLE_TIMEOUT = 3000;
const GATHER_LOST = 200;
const FIRST_RETRY = 2000;
const LAST_RETRY = 60_000;

export interface CatchUpOptions {
  /** Called before the first request of each connection. */
  prepare(): Promise<void>;
  store(records: readonly RawValues[]): Promise<void>;
  /** Called after the first attempt of each connection, even if it has failed. */
  onCaughtUp(isCurrent: () => boolean): Promise<void>;
}

export class CatchUp {
  readonly syncPoint = new SyncPoint();
  private readonly idleTasks = new IdleTaskList();
  /**
   * Changes with each connection, so that requests of an earlier one can recognise that they are
   * outdated.
   */
  private connection = Symbol("connection");
  private running = Promise.resolve();
  private end = (): void => {};
  private recovering: Promise<void> | undefined;
  /** Messages may be missing that haven't been requested yet. */
  private mustRecover = false;

  constructor(private readonly options: CatchUpOptions) {}

  beginConnection(): void {
    this.connection = Symbol("connection");
    this.end();
    this.running = new Promise((resolve) => {
      this.end = resolve;
    });
    this.recovering = undefined;
    this.idleTasks.cancelAll();
    this.syncPoint.beginConnection();
  }

  /**
   * Resolves when this connection has requested all messages that may be missing, even if a request
   * has failed.
   */
  async whenDone(): Promise<void> {
    await this.running;
    // A reply was lost since then, so it is unknown whether the server has received its message.
    if (this.recovering) await this.fetchMissed();
  }

  /** Called after each chat list that the server sends. */
  async run(): Promise<void> {
    const { connection, end } = this;
    const isCurrent = (): boolean => connection === this.connection;
    await this.options.prepare().catch(console.error);
    if (!isCurrent()) return;
    const isComplete = await this.whenIdle("missed messages", () => this.fetchMissed());
    if (isCurrent()) await this.whenIdle("changed messages", () => this.fetchChanged());
    await this.options.onCaughtUp(isCurrent);
    end();
    if (isCurrent() && !isComplete) this.recover().catch(console.error);
  }

  /** Lets the window render first. A new connection cancels the task. */
  private whenIdle(name: string, task: () => Promise<boolean>): Promise<boolean> {
    return this.idleTasks.requestAndWait(task, { name, timeout: IDLE_TIMEOUT }).catch(() => false);
  }

  /**
   * Repeats the request until the server replies. Otherwise messages could be missing permanently
   * after a lost reply.
   */
  recover(): Promise<void> {
    const { connection } = this;
    this.mustRecover = true;
    this.recovering ??= this.askUntilAnswered().finally(() => {
      if (connection === this.connection) this.recovering = undefined;
    });
    return this.recovering;
  }

  private async askUntilAnswered(): Promise<void> {
    const { connection } = this;
    let wait = FIRST_RETRY;
    // Waits so that one request covers all replies that are lost at the same time.
    await delay(GATHER_LOST);
    while (this.mustRecover && connection === this.connection) {
      this.mustRecover = false;
      if (await this.fetchMissed()) continue;
      this.mustRecover = true;
      await delay(wait);
      wait = Math.min(wait * 2, LAST_RETRY);
    }
  }

  /** Returns whether all missed messages were fetched. */
  async fetchMissed(): Promise<boolean> {
    const { syncPoint } = this;
    const { value: point, held } = syncPoint;
    const canAsk = getCurrentUser()?.isVersionSupport(VersionSupport.messageSyncMissed);
    if (canAsk && point !== undefined && !(await this.ask("messageSyncMissed", [point]))) {
      return false;
    }
    syncPoint.complete(held);
    return true;
  }

  /** Fetches messages that were edited or recalled while this device was offline. */
  fetchChanged(): Promise<boolean> {
    return this.ask("messageSyncSinceOffline", [false]);
  }

  private async ask<Method extends ServerMethod>(
    method: Method,
    params: MethodParams<Method>,
  ): Promise<boolean> {
    const { connection } = this;
    try {
      const records = await socket.sendAndListen({ method, params });
      await this.options.store(Array.isArray(records) ? records.filter(isRecord) : []);
      return connection === this.connection;
    } catch (error) {
      console.warn(`The server has not answered "${method}".`, error);
      return false;
    }
  }
}
