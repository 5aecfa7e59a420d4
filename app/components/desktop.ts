/** The few desktop services that controls use; all of them also work in a page without a facade. */
import { callDesktopService, hasDesktopService } from "@/utils/desktop-services";

const call = (path: string, ...args: readonly unknown[]): { answer: unknown } | null =>
  hasDesktopService(path) ? { answer: callDesktopService(path, ...args) } : null;

export function reloadWindow(): void {
  if (!call("ui.reloadWindow")) location.reload();
}

export async function copyText(text: string): Promise<void> {
  const written = call("clipboard.writeText", text);
  await (written ? written.answer : navigator.clipboard.writeText(text));
}
