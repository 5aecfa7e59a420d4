import { DEBUG_I } from "@/utils/debug";
import { maskSecrets } from "@/utils/mask-secrets";

/** One line a request; its details must be masked already, and hold no body. */
export function logRequest(
  { method, url }: { readonly method: string; readonly url: string },
  outcome: string,
  details: Readonly<Record<string, unknown>> = {},
): void {
  if (!DEBUG_I) return;
  const style = outcome === "OK" ? "greenPale" : "redPale";
  console.collapse(`HTTP ${method}`, "blueBg", maskSecrets(url), "bluePale", outcome, style);
  for (const [name, detail] of Object.entries(details)) console.log(name, detail);
  console.groupEnd();
}
