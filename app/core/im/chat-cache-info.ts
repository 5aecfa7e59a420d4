/** State of a chat whose view remains in the page while another chat is shown. */

/** Time in milliseconds after which an unused view is removed. */
export const DEFAULT_CACHE_LIFE_TIME = 1_800_000;

export interface ChatCacheState {
  /** Text of the send box. */
  draft?: unknown;
  /** Scroll position of the message list. */
  scrollPos?: unknown;
}

const KEPT: ReadonlySet<string> = new Set(["draft", "scrollPos"]);

const isKept = (name: string): name is keyof ChatCacheState => KEPT.has(name);

export class ChatCacheInfo {
  private state: ChatCacheState = {};

  constructor(
    readonly cgid: string,
    private time: number | null = Date.now(),
  ) {}

  /** Time at which the chat was last shown. Null after it was cleaned. */
  get activeTime(): number | null {
    return this.time;
  }

  get isCleaned(): boolean {
    return this.time === null;
  }

  active(): void {
    this.time = Date.now();
  }

  isExpired(now = Date.now(), life = DEFAULT_CACHE_LIFE_TIME): boolean {
    return this.time !== null && now - this.time >= life;
  }

  clean(): void {
    this.time = null;
  }

  keepState(values: ChatCacheState): void {
    this.state = { ...this.state, ...values };
  }

  /** Returns a value and removes it. */
  takeOutState(name: string): unknown {
    if (!isKept(name)) return undefined;
    const { [name]: value, ...others } = this.state;
    this.state = others;
    return value;
  }
}
