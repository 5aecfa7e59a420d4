/**
 * Leaves out calls that come while an earlier one is still running, such as the second of a double
 * click. They answer nothing.
 */
export function oneAtATime<Args extends readonly unknown[], Answer>(
  run: (...args: Args) => Promise<Answer>,
): (...args: Args) => Promise<Answer | undefined> {
  let isRunning = false;
  return async (...args) => {
    if (isRunning) return undefined;
    isRunning = true;
    try {
      return await run(...args);
    } finally {
      isRunning = false;
    }
  };
}
