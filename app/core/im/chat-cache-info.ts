/** What the main window keeps of a chat whose view stays in the page while another one is shown. */

/** How long an unused view is kept, in milliseconds. */
export const DEFAULT_CACHE_LIFE_TIME = 1_800_000;

export interface ChatCacheState {
  /** The text of the send box. */
  draft?: unknown;
  /** Where the message list was scrolled to. */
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

  /** When it was shown last; null once it was cleaned. */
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

  /** Hands a value out for good. */
  takeOutState(name: string): unknown {
    if (!isKept(name)) return undefined;
    const { [name]: value, ...others } = this.state;
    this.state = others;
    return value;
  }
}
