/** Desktop services for components. Without a platform facade they do nothing. */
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
