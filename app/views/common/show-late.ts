import { perform } from "@/core/server/perform";

interface DialogModule<Args extends unknown[]> {
  readonly default: { readonly show: (...args: Args) => unknown };
}

/** Shows a dialog whose module is loaded on demand: `showLate(import("…"))`. */
export function showLate<Args extends unknown[]>(
  loading: Promise<DialogModule<Args>>,
  ...args: Args
): void {
  void perform(async () => (await loading).default.show(...args));
}
