export interface QuietTimerOptions {
  /** How long calls have to pause before the action runs, in milliseconds. */
  readonly pause: number;
  /**
   * When the action runs at the latest, counted from the first call that waits: in a steady stream
   * the pause never comes. No limit unless set.
   */
  readonly longestWait?: number | undefined;
}

/**
 * Runs an action once calls have paused for a while. A call only notes when the action is due: one
 * timer serves a thousand calls.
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
      // Timers may be a little early.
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
