import { callAll } from "./call-all";

export interface Subscription {
  unsubscribe(): void;
}

/** Functions that are all called with the same values. */
export class ListenerSet<Values extends readonly unknown[]> {
  /** In objects, since a function can be added more than once. */
  private readonly entries = new Set<{ readonly listener: (...values: Values) => unknown }>();
  private end: (() => unknown) | undefined;

  /**
   * @param begin runs when the first listener comes; what it returns runs when the last one has gone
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
