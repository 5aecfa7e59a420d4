/** Windows that are waiting for the browser to open their page. */
import type { NewPage } from "./engine/engine";

interface WaitingWindow {
  attach(page: NewPage, url: string): Promise<void>;
}

class ExpectedPages {
  readonly byAddress = new Map<string, WaitingWindow>();
  /** Windows whose page is opened by another page, by that page's target id. */
  readonly byOpener = new Map<string, WaitingWindow>();

  forget(window: WaitingWindow): void {
    for (const [address, waiting] of this.byAddress) {
      if (waiting === window) this.byAddress.delete(address);
    }
  }

  /** Passes a new page to the window that is waiting for it. Returns false if there is none. */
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
