/**
 * Brings a user back whose line was lost: when to try, when to say so, when to give up. Knows no
 * view; what it does to the window and the session is handed in.
 */
import type { CodedError } from "@/utils/coded-error";

export interface ReconnectTools {
  reconnect(): Promise<unknown>;
  /** Ends the session and shows the login page. */
  logout(): unknown;
  readError(error: unknown): CodedError;
  /** Tells why the server doesn't want this user any more. */
  tellRefusal(error: CodedError): unknown;
  describe(error: CodedError): string;
  setTrayToGray(gray: boolean): unknown;
  showWindow(): unknown;
  /** How long nobody may have noticed, in milliseconds. */
  showWindowAfter(): number;
}

export interface ReconnectState {
  readonly isActive: boolean;
  /** False while the drop is young: most heal before anybody would want to know. */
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

/** Trying again would change nothing. */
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

  /** The line is lost, or it isn't: any other status of the user ends the episode. */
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

  /** Stops all timers; an attempt that runs goes on, without a word. */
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
    // The session ends the episode of a refused user before the attempt comes back.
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
