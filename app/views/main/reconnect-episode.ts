/**
 * Reconnects the user after the connection is lost: decides when to try again, when to show a
 * message and when to give up. Independent of views; effects on the window and the session are
 * passed in.
 */
import type { CodedError } from "@/utils/coded-error";

export interface ReconnectTools {
  reconnect(): Promise<unknown>;
  /** Ends the session and shows the login page. */
  logout(): unknown;
  readError(error: unknown): CodedError;
  /** Explains why the server has rejected the user. */
  tellRefusal(error: CodedError): unknown;
  describe(error: CodedError): string;
  setTrayToGray(gray: boolean): unknown;
  showWindow(): unknown;
  /** Time in milliseconds after which the window is shown if the connection is still lost. */
  showWindowAfter(): number;
}

export interface ReconnectState {
  readonly isActive: boolean;
  /** False during the first seconds, because most connections recover quickly. */
  readonly isShown: boolean;
  readonly isConnecting: boolean;
  /** Seconds until the next attempt. */
  readonly tick: number;
  readonly failures: number;
  readonly failMessage: string;
}

const SECOND = 1000;
const WAIT_STEP = 5;
const MAX_FAILURES = 12;
const YOUNG_TIME = 15 * SECOND;

const IDLE: ReconnectState = {
  isActive: false,
  isShown: false,
  isConnecting: false,
  tick: WAIT_STEP,
  failures: 0,
  failMessage: "",
};

/** Errors after which further attempts would be useless. */
const REFUSALS: ReadonlySet<string> = new Set(["HTTP_STATUS_401", "INVALID_TOKEN", "SER_ERR"]);

export class ReconnectEpisodes {
  private state = IDLE;
  private begunAt = 0;
  private isTrayGray = false;
  private countdown: ReturnType<typeof setInterval> | undefined;
  private showTimer: ReturnType<typeof setTimeout> | undefined;
  private readonly listeners = new Set<() => void>();

  constructor(private readonly tools: ReconnectTools) {}

  readonly getState = (): ReconnectState => this.state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Starts an episode when the connection is lost. Any other status of the user ends it. */
  follow(isDisconnected: boolean): void {
    if (isDisconnected) this.begin();
    else {
      this.end();
      this.tools.setTrayToGray(false);
    }
  }

  retryNow(): void {
    if (this.state.isActive) this.change({ tick: 0 });
    this.tryIfDue();
  }

  logOut(): void {
    this.end();
    this.tools.logout();
  }

  /** Stops all timers. A running attempt continues in the background. */
  end(): void {
    clearInterval(this.countdown);
    clearTimeout(this.showTimer);
    this.begunAt = 0;
    this.isTrayGray = false;
    const { isConnecting } = this.state;
    this.change({ ...IDLE, isConnecting });
  }

  private begin(): void {
    this.end();
    this.begunAt = Date.now();
    this.change({ isActive: true, tick: 0 });
    this.countdown = setInterval(() => this.countDown(), SECOND);
    this.showTimer = setTimeout(() => this.tools.showWindow(), this.tools.showWindowAfter());
    this.tryIfDue();
  }

  private countDown(): void {
    if (this.state.isConnecting) return;
    this.change({ tick: this.state.tick - 1 });
    this.tryIfDue();
  }

  private tryIfDue(): void {
    const { isActive, isConnecting, tick } = this.state;
    if (isActive && !isConnecting && tick < 1) this.attempt();
  }

  private async attempt(): Promise<void> {
    const { begunAt } = this;
    this.change({ isConnecting: true });
    try {
      await this.tools.reconnect();
      this.change({ isConnecting: false, failMessage: "" });
    } catch (thrown) {
      this.change({ isConnecting: false });
      this.handleFailure(this.tools.readError(thrown), begunAt);
    }
  }

  private handleFailure(error: CodedError, begunAt: number): void {
    const isRefused = REFUSALS.has(error.code);
    // Don't return for rejected users, because the session has already ended their episode.
    if (this.begunAt !== begunAt && !isRefused) {
      this.tryIfDue();
      return;
    }
    const failMessage = this.tools.describe(error);
    const isYoung = Date.now() - this.begunAt <= YOUNG_TIME;
    if (!isYoung && !this.isTrayGray) {
      this.isTrayGray = true;
      this.tools.setTrayToGray(true);
    }
    if (isRefused) {
      this.logOut();
      this.tools.tellRefusal(error);
      return;
    }
    const failures = Math.min(this.state.failures + 1, MAX_FAILURES);
    this.change({
      isShown: !isYoung,
      failures,
      failMessage,
      tick: failures * WAIT_STEP,
    });
  }

  private change(changes: Partial<ReconnectState>): void {
    this.state = { ...this.state, ...changes };
    for (const listener of this.listeners) listener();
  }
}
