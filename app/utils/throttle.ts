/**
 * A function that runs `action` at once when its last immediate run is more than `wait` ms ago. Other
 * calls are put off by as long as that run is ago, and the latest of them replaces the others.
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
