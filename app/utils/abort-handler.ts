/** Lets the starter of a task stop it; the task says how. */
export class AbortHandler {
  private aborted = false;
  private abortCallback: (() => void) | undefined;

  get isAborted(): boolean {
    return this.aborted;
  }

  onAbort(callback: () => void): void {
    this.abortCallback = callback;
  }

  abort(): void {
    this.abortCallback?.();
    this.aborted = true;
  }
}

/** An abort controller that aborts itself after a time. */
export function createTimeoutAbortController(milliseconds: number): AbortController {
  const controller = new AbortController();
  setTimeout(() => controller.abort(), milliseconds);
  return controller;
}
