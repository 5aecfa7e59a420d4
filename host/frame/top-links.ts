/** An embedded page would be the top one in Electron: links and forms that lead there stay in it. */
const LEADS_UP = /^_(?:top|parent)$/i;

function stayHere(element: HTMLAnchorElement | HTMLFormElement): void {
  const { target } = element;
  const effective = target || document.querySelector<HTMLBaseElement>("base[target]")?.target || "";
  if (!LEADS_UP.test(effective)) return;
  element.target = "_self";
  // The browser has read the attribute by then.
  setTimeout(() => {
    element.target = target;
  });
}

export function keepTopLinks(): void {
  // After the page's own listeners, which may set the target.
  window.addEventListener("click", (event) => {
    const link = event.composedPath().find((target) => target instanceof HTMLAnchorElement);
    if (link) stayHere(link);
  });
  window.addEventListener("submit", ({ target }) => {
    if (target instanceof HTMLFormElement) stayHere(target);
  });
}
