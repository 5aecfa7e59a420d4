import { maskSecrets } from "@/utils/mask-secrets";

const outputs = ["log", "info", "warn", "error", "debug"] as const;

/** From here on no key, token or session id reaches the main process's console. */
export function maskConsole(): void {
  for (const name of outputs) {
    const write = console[name].bind(console);
    console[name] = (...values: unknown[]) => write(...values.map((value) => maskSecrets(value)));
  }
}
