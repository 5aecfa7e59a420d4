import { QuietTimer } from "./quiet-timer";

/** A delayed call that restarts with each new call, so that only the last one runs. */
export class DelayAction<Args extends readonly unknown[] = [], Result = unknown> {
  private done = false;
  private args: Args | undefined;
  private readonly timer: QuietTimer;

  /**
   * @param delay time without calls before the action runs, in milliseconds
   * @param callback receives the action's result
   * @param idle runs the action in the next idle period after the delay
   */
  constructor(
    private readonly action: (...args: Args) => Result,
    delay = 100,
    private readonly callback?: ((result: Result) => void) | null,
    private readonly idle = false,
  ) {
    this.timer = new QuietTimer(() => this.timeIsUp(), { pause: delay });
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

  /** Cancels the waiting call, unless it is waiting for an idle period already. */
  cancel(): void {
    this.timer.cancel();
  }

  /** Runs the action now instead of the waiting call. */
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
    // A call that arrives during the wait for an idle period is scheduled separately.
    if (this.idle) requestIdleCallback(() => this.run(args));
    else this.run(args);
  }
}
