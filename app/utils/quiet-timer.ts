export interface QuietTimerOptions {
  /** How long calls have to pause before the action runs, in milliseconds. */
  readonly pause: number;
  /**
   * When the action runs at the latest, counted from the first call that waits: in a steady stream
   * the pause never comes. No limit unless set.
   */
  readonly longestWait?: number | undefined;
}

/** Runs an action once calls have paused for a while. */
export class QuietTimer {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private firstCall = 0;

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
    if (!this.isWaiting) this.firstCall = now;
    clearTimeout(this.timer);
    const rest = longestWait ? Math.max(0, this.firstCall + longestWait - now) : pause;
    this.timer = setTimeout(
      () => {
        this.timer = undefined;
        this.action();
      },
      Math.min(pause, rest),
    );
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
