export interface AsapTask {
  readonly id: ReturnType<typeof setTimeout>;
  readonly type: "timeout";
}

/** Runs a function after the code now running and the promise continuations already queued. */
export function executeAsap(run: () => void): AsapTask {
  return { id: setTimeout(run, 0), type: "timeout" };
}

export function cancelAsap({ id }: AsapTask): void {
  clearTimeout(id);
}
