import { maskSecrets } from "@/utils/mask-secrets";

const outputs = ["log", "info", "warn", "error", "debug"] as const;

/** Masks keys, tokens and session ids in everything that the main process logs. */
export function maskConsole(): void {
  for (const name of outputs) {
    const write = console[name].bind(console);
    console[name] = (...values: unknown[]) => write(...values.map((value) => maskSecrets(value)));
  }
}
