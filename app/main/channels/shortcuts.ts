/** Global keyboard shortcuts. They are released when the page that registered them closes. */
import { globalShortcut } from "electron";

interface Page {
  once(event: "destroyed", listener: () => void): unknown;
}

/** The page that registered each accelerator. */
const holders = new Map<string, Page>();
const followed = new WeakSet<Page>();

export function registerShortcut(page: Page, accelerator: string, press: () => void): boolean {
  if (!globalShortcut.register(accelerator, press)) return false;
  holders.set(accelerator, page);
  if (!followed.has(page)) page.once("destroyed", () => releaseShortcuts(page));
  followed.add(page);
  return true;
}

export function unregisterShortcut(accelerator: string): void {
  holders.delete(accelerator);
  globalShortcut.unregister(accelerator);
}

export function unregisterAllShortcuts(): void {
  holders.clear();
  globalShortcut.unregisterAll();
}

/** Releases all shortcuts of a page that closes or reloads. */
export function releaseShortcuts(page: Page): void {
  for (const [accelerator, holder] of holders) {
    if (holder === page) unregisterShortcut(accelerator);
  }
}
