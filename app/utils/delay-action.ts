import { QuietTimer } from "./quiet-timer";

/** A restartable delayed call: of several calls in a short time only the last one runs. */
export class DelayAction<Args extends readonly unknown[] = [], Result = unknown> {
  private done = false;
  private args: Args | undefined;
  private readonly timer: QuietTimer;

  /**
   * @param delay how long calls have to pause, in milliseconds
   * @param callback gets the action's result
   * @param idle run in the next idle moment after the delay
   * @param longestWait run at the latest this long after the first waiting call; no limit unless set
   */
  constructor(
    private readonly action: (...args: Args) => Result,
    delay = 100,
    private readonly callback?: ((result: Result) => void) | null,
    private readonly idle = false,
    longestWait?: number,
  ) {
    this.timer = new QuietTimer(() => this.timeIsUp(), { pause: delay, longestWait });
  }

  /** Whether the last scheduled call has run. */
  get isDone(): boolean {
    return this.done;
  }

  do(...args: Args): void {
    this.done = false;
    this.args = args;
    this.timer.restart();
  }

  /** Drops the waiting call. One that already waits for an idle moment still runs. */
  cancel(): void {
    this.timer.cancel();
  }

  /** Runs now, in place of the waiting call. */
  doIm(...args: Args): void {
    this.timer.cancel();
    this.run(args);
  }

  private run(args: Args): void {
    this.done = false;
    const result = this.action(...args);
    this.callback?.(result);
    this.done = !this.timer.isWaiting;
  }

  private timeIsUp(): void {
    const { args } = this;
    if (!args) return;
    // A call that comes while this one waits for an idle moment gets its own.
    if (this.idle) requestIdleCallback(() => this.run(args));
    else this.run(args);
  }
}
