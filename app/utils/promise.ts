export const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof value === "object" &&
  value !== null &&
  "then" in value &&
  typeof value.then === "function";

/**
 * Rejects if the promise isn't settled within a time limit.
 *
 * @param error the error to reject with, or a function that returns it
 */
export function limitTimePromise<T>(
  promise: PromiseLike<T>,
  limit = 15_000,
  error?: unknown,
): Promise<T> {
  return new Promise((resolve, reject) => {
    promise.then(resolve, reject);
    setTimeout(() => {
      reject(typeof error === "function" ? error() : (error ?? new Error("[TIMEOUT]")));
    }, limit);
  });
}
