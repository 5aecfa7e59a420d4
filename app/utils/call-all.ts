/** Calls all functions even if some of them throw, then throws the first error. */
export function callAll(calls: Iterable<() => unknown>): void {
  const errors: unknown[] = [];
  for (const call of calls) {
    try {
      call();
    } catch (error) {
      errors.push(error);
    }
  }
  if (errors.length === 0) return;
  const [first, ...others] = errors;
  for (const error of others) console.error(error);
  throw first;
}
