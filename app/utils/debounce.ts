/** A function that runs `action` with the arguments of its latest call, `wait` ms after that call. */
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
