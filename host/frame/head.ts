interface HeadListener {
  title(text: string): void;
  icons(addresses: string[]): void;
}

/** The browser shortens the titles of its windows in the same way. */
const MAX_TITLE_LENGTH = 4096;

/** Reports the page's title and icons, and their changes. */
export function followHead({ title, icons }: HeadListener): void {
  let lastTitle: string | null = null;
  let lastIcons = "";
  const look = () => {
    const text = document.title.slice(0, MAX_TITLE_LENGTH);
    if (text !== lastTitle) title(text);
    lastTitle = text;
    const links = document.querySelectorAll<HTMLLinkElement>('link[rel~="icon" i][href]');
    const addresses = [...links].map(({ href }) => href);
    if (addresses.length === 0) addresses.push(new URL("/favicon.ico", location.href).href);
    if (addresses.join(" ") === lastIcons) return;
    lastIcons = addresses.join(" ");
    icons(addresses);
  };
  const start = () => {
    if (!/^https?:$/.test(location.protocol)) return;
    look();
    new MutationObserver(look).observe(document.head ?? document, {
      subtree: true,
      childList: true,
      characterData: true,
      attributes: true,
      attributeFilter: ["href", "rel"],
    });
  };
  if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", start);
  else start();
}
