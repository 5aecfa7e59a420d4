/**
 * Makes every call even if some of them fail, and throws the first error afterwards: one failing
 * listener costs nobody else a notice.
 */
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
