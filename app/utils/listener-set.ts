import { callAll } from "./call-all";

export interface Subscription {
  unsubscribe(): void;
}

/** A set of listeners that are called together. */
export class ListenerSet<Values extends readonly unknown[]> {
  /** Wrapped in objects, because the same function can be added twice. */
  private readonly entries = new Set<{ readonly listener: (...values: Values) => unknown }>();
  private end: (() => unknown) | undefined;

  /**
   * @param begin called when the first listener is added; the function it returns is called when
   * the last one is removed
   */
  constructor(private readonly begin?: () => () => unknown) {}

  get isEmpty(): boolean {
    return this.entries.size === 0;
  }

  add(listener: (...values: Values) => unknown): Subscription {
    const entry = { listener };
    if (this.isEmpty) this.end = this.begin?.();
    this.entries.add(entry);
    return {
      unsubscribe: () => {
        if (this.entries.delete(entry) && this.isEmpty) this.end?.();
      },
    };
  }

  call(...values: Values): void {
    callAll(
      [...this.entries].map(
        ({ listener }) =>
          () =>
            listener(...values),
      ),
    );
  }
}
