/**
 * Global keyboard shortcuts. If several pages register the same one, the oldest of them has it. The
 * next one gets it when this page closes or releases it, until it registers it again.
 */
import { globalShortcut } from "electron";

interface Page {
  readonly id: number;
  once(event: "destroyed", listener: () => void): unknown;
}

/** The pages that have registered each accelerator, with their callbacks. */
const registered = new Map<string, Map<Page, () => void>>();
const followed = new WeakSet<Page>();

export function registerShortcut(page: Page, accelerator: string, press: () => void): boolean {
  const pages = registered.get(accelerator) ?? new Map<Page, () => void>();
  if (pages.has(page)) return false;
  const pressOldest = () => [...pages].sort(([a], [b]) => a.id - b.id)[0]?.[1]();
  if (pages.size === 0 && !globalShortcut.register(accelerator, pressOldest)) return false;
  registered.set(accelerator, pages.set(page, press));
  if (!followed.has(page)) page.once("destroyed", () => releaseShortcuts(page));
  followed.add(page);
  return true;
}

export function unregisterShortcut(page: Page, accelerator: string): void {
  const pages = registered.get(accelerator);
  if (!pages?.delete(page) || pages.size > 0) return;
  registered.delete(accelerator);
  globalShortcut.unregister(accelerator);
}

export function unregisterAllShortcuts(): void {
  registered.clear();
  globalShortcut.unregisterAll();
}

/** Releases all shortcuts of a page that closes or reloads. */
export function releaseShortcuts(page: Page): void {
  for (const accelerator of registered.keys()) unregisterShortcut(page, accelerator);
}
