export const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof value === "object" &&
  value !== null &&
  "then" in value &&
  typeof value.then === "function";

/**
 * Settles like the promise, or is rejected when that takes longer than the limit.
 *
 * @param error the reason of that rejection, or a function that gives it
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
