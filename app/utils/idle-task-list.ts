import "./console-style";
import { briefForLog } from "./log-brief";

export interface IdleTaskOptions<Params extends readonly unknown[], Result> {
  readonly params?: Params;
  /** Receives the error, or null and the result. */
  readonly onComplete?: (...outcome: [error: unknown] | [error: null, result: Result]) => void;
  readonly name?: string;
  /** Maximum delay in milliseconds. */
  readonly timeout?: number;
}

interface IdleTask {
  readonly id: number;
  readonly params: readonly unknown[];
  readonly name: string | undefined;
  readonly timeout: number | undefined;
  readonly onComplete: ((error: unknown) => void) | undefined;
}

/** Runs tasks while the page is idle. */
export class IdleTaskList {
  private readonly tasks = new Map<number, IdleTask>();

  /** Number of tasks that haven't started. */
  get size(): number {
    return this.tasks.size;
  }

  request<Result, Params extends readonly unknown[] = []>(
    run: (...params: Params) => Result | PromiseLike<Result>,
    options: IdleTaskOptions<Params, Result> = {},
  ): number {
    const { name, timeout, onComplete } = options;
    const params = options.params ?? ([] as unknown as Params);
    const start = async () => {
      this.tasks.delete(id);
      let result: Result;
      try {
        result = await run(...params);
      } catch (error) {
        console.collapse(
          "Idle Task ERROR",
          "redBg",
          name ?? `#${id}`,
          "redPale",
          `${error}`,
          "red",
        );
        console.error(error);
        console.log("task", briefForLog(task));
        console.log("waiting tasks", this.size);
        console.groupEnd();
        onComplete?.(error);
        return;
      }
      onComplete?.(null, result);
    };
    const id = requestIdleCallback(() => void start(), timeout ? { timeout } : undefined);
    const task = { id, params, name, timeout, onComplete };
    this.tasks.set(id, task);
    return id;
  }

  requestAndWait<Result, Params extends readonly unknown[] = []>(
    run: (...params: Params) => Result | PromiseLike<Result>,
    options: IdleTaskOptions<Params, Result> = {},
  ): Promise<Result> {
    return new Promise((resolve, reject) => {
      this.request(run, {
        ...options,
        onComplete: (...outcome) => {
          options.onComplete?.(...outcome);
          if (outcome.length === 1) reject(outcome[0]);
          else resolve(outcome[1] as Result);
        },
      });
    });
  }

  /** Cancels a task that hasn't started, and returns whether it existed. */
  cancel(id: number): boolean {
    const task = this.tasks.get(id);
    if (!task) return false;
    this.tasks.delete(id);
    cancelIdleCallback(id);
    task.onComplete?.(new Error("Idle task canceled."));
    return true;
  }

  cancelAll(): void {
    for (const id of [...this.tasks.keys()]) this.cancel(id);
  }
}
