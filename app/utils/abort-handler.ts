/** Lets the caller of a task cancel it. The task provides the function that does so. */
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

/** Creates an abort controller that aborts after a time limit. */
export function createTimeoutAbortController(milliseconds: number): AbortController {
  const controller = new AbortController();
  setTimeout(() => controller.abort(), milliseconds);
  return controller;
}
