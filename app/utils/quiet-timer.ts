export interface QuietTimerOptions {
  /** Time without calls before the action runs, in milliseconds. */
  readonly pause: number;
  /**
   * Maximum time after the first waiting call, in case the calls never pause. Unlimited by default.
   */
  readonly longestWait?: number | undefined;
}

/**
 * Runs an action after calls have paused for a while. Calls only update the due time, so all of
 * them share one timer.
 */
export class QuietTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private latest = 0;
  private due = 0;

  constructor(
    private readonly action: () => void,
    private readonly options: QuietTimerOptions,
  ) {}

  get isWaiting(): boolean {
    return this.timer !== undefined;
  }

  restart(): void {
    const { pause, longestWait } = this.options;
    const now = performance.now();
    if (!this.isWaiting) this.latest = longestWait ? now + longestWait : Number.POSITIVE_INFINITY;
    this.due = Math.min(now + pause, this.latest);
    if (!this.isWaiting) this.wait(this.due - now);
  }

  private wait(time: number): void {
    this.timer = setTimeout(() => {
      const rest = this.due - performance.now();
      // Timers can fire slightly early.
      if (rest >= 1) {
        this.wait(rest);
        return;
      }
      this.timer = undefined;
      this.action();
    }, time);
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
