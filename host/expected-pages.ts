/** Pages that the browser is about to open, each with the window that waits for it. */
import type { NewPage } from "./engine/engine";

interface WaitingWindow {
  attach(page: NewPage, url: string): Promise<void>;
}

class ExpectedPages {
  readonly byAddress = new Map<string, WaitingWindow>();
  /** Those that another window's page opens, by that page. */
  readonly byOpener = new Map<string, WaitingWindow>();

  forget(window: WaitingWindow): void {
    for (const [address, waiting] of this.byAddress) {
      if (waiting === window) this.byAddress.delete(address);
    }
  }

  /** Hands a page that has come to its window; answers false when nobody waits for it. */
  deliver(page: NewPage): boolean {
    const { url, openerId = "" } = page.target;
    const fromOpener = this.byOpener.get(openerId);
    const window = fromOpener ?? this.byAddress.get(url);
    if (!window) return false;
    if (fromOpener) this.byOpener.delete(openerId);
    else this.byAddress.delete(url);
    window
      .attach(page, fromOpener ? "about:blank" : url)
      .catch((error) => console.error("A new window:", error));
    return true;
  }
}

export const expectedPages = new ExpectedPages();
