/**
 * The window on the desktop is found by a key that its title carries for a moment. It stands in an
 * element of its own, so that the page's title is untouched.
 */
import { greeting } from "./connection";
import { host } from "./ipc-renderer";

export function showTitleKey(): void {
  const key = document.createElement("title");
  key.textContent = greeting.titleKey;
  document.head.prepend(key);
  host.on("found-window", () => {
    const title = document.title;
    key.remove();
    // The page has named itself meanwhile.
    if (title !== greeting.titleKey) document.title = title;
  });
  host.on("set-title", (_, title: string) => {
    document.title = title;
  });
}
