export interface AsapTask {
  readonly id: ReturnType<typeof setTimeout>;
  readonly type: "timeout";
}

/** Runs a function after the current code and all queued microtasks. */
export function executeAsap(run: () => void): AsapTask {
  return { id: setTimeout(run, 0), type: "timeout" };
}

export function cancelAsap({ id }: AsapTask): void {
  clearTimeout(id);
}
