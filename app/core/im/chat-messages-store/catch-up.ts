/** Gets what a connection has missed, and asks again until it has come. */
import type { RawValues } from "@/core/db/entity";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { VersionSupport } from "@/core/server/feature-versions";
import { delay } from "@/utils/delay";
import { IdleTaskList } from "@/utils/idle-task-list";
import { isRecord } from "@/utils/is-record";
import { SyncPoint } from "./sync-point";

const IDLE_TIMEOUT = 3000;
const GATHER_LOST = 200;
const FIRST_RETRY = 2000;
const LAST_RETRY = 60_000;

export interface CatchUpOptions {
  /** Runs before the first question of each connection. */
  prepare(): Promise<void>;
  store(records: readonly RawValues[]): Promise<void>;
  /** Runs after the first attempt of each connection, whatever came of it. */
  onCaughtUp(isCurrent: () => boolean): Promise<void>;
}

export class CatchUp {
  readonly syncPoint = new SyncPoint();
  private readonly idleTasks = new IdleTaskList();
  /** Changes with every connection: what belongs to an older one finds out. */
  private connection = Symbol("connection");
  private running = Promise.resolve();
  private end = (): void => {};
  private recovering: Promise<void> | undefined;
  /** Something may be missing that was not asked for yet. */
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

  /** Resolves when this connection has asked for everything that may be missing, as far as it could. */
  async whenDone(): Promise<void> {
    await this.running;
    // An answer got lost since then, and nobody knows yet what became of its message.
    if (this.recovering) await this.fetchMissed();
  }

  /** Runs after every chat list that the server sends. */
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

  /** Lets the window draw its first picture. A new connection cancels it. */
  private whenIdle(name: string, task: () => Promise<boolean>): Promise<boolean> {
    return this.idleTasks.requestAndWait(task, { name, timeout: IDLE_TIMEOUT }).catch(() => false);
  }

  /** Asks until the server has answered: a lost answer must not leave a hole for good. */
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
    // What others give up meanwhile is found by the same question.
    await delay(GATHER_LOST);
    while (this.mustRecover && connection === this.connection) {
      this.mustRecover = false;
      if (await this.fetchMissed()) continue;
      this.mustRecover = true;
      await delay(wait);
      wait = Math.min(wait * 2, LAST_RETRY);
    }
  }

  /** Whether all that was missed is here now. */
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

  /** Messages that were edited or recalled while this device was offline. */
  fetchChanged(): Promise<boolean> {
    return this.ask("messageSyncSinceOffline", [false]);
  }

  private async ask(method: string, params: readonly unknown[]): Promise<boolean> {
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
