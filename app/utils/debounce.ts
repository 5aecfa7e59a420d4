/** Returns a function that calls `action` once its own calls have paused for `wait` ms. */
export function debounce<Args extends readonly unknown[]>(
  action: (...args: Args) => unknown,
  wait = 1000,
): (...args: Args) => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (...args) => {
    clearTimeout(timer);
    timer = setTimeout(action, wait, ...args);
  };
}
