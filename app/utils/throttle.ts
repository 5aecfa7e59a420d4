/**
 * Returns a function that calls `action` immediately if `wait` ms have passed since its last
 * immediate call. Other calls are delayed, and only the latest of them runs.
 */
export function throttle<Args extends readonly unknown[]>(
  action: (...args: Args) => unknown,
  wait = 1000,
): (...args: Args) => void {
  let lastRun = 0;
  let timer: ReturnType<typeof setTimeout> | undefined;
  return (...args) => {
    clearTimeout(timer);
    const now = Date.now();
    const passed = now - lastRun;
    if (passed > wait) {
      lastRun = now;
      action(...args);
    } else {
      timer = setTimeout(action, passed, ...args);
    }
  };
}
