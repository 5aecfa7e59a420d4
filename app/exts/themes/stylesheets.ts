/** The stylesheets that give the page its colours: the client's own one, and that of a theme. */

const OWN = "theme";
const ADDED = "appendTheme";

const findLinks = (id: string): readonly HTMLLinkElement[] => [
  ...document.querySelectorAll<HTMLLinkElement>(`link[id="${id}"]`),
];

function removeLinks(links: readonly HTMLLinkElement[]): void {
  for (const link of links) link.remove();
}

/** The earlier stylesheet stays until the next one has loaded, so that the window always has colours. */
function replace(id: string, address: string, onFailure: () => void): void {
  const earlier = findLinks(id);
  const link = document.createElement("link");
  link.id = id;
  link.rel = "stylesheet";
  link.href = address;
  link.addEventListener("load", () => removeLinks(earlier));
  link.addEventListener("error", () => {
    link.remove();
    onFailure();
  });
  const last = earlier.at(-1);
  if (last) last.after(link);
  else document.head.append(link);
  removeLinks(earlier.filter(({ sheet }) => !sheet));
}

function show(id: string, address: string | undefined, onFailure: () => void): void {
  const links = findLinks(id);
  if (!address) removeLinks(links);
  else if (links.at(-1)?.href !== address) replace(id, address, onFailure);
}

export interface ThemeStylesheet {
  readonly address: string;
  /** Whether it replaces the client's own one instead of changing a few of its values. */
  readonly isOverride: boolean;
  readonly onFailure: () => void;
}

/** Undefined in a development page, which gets its styles from its script. */
let ownAddress: string | undefined;

/** Shows the client's own colours if there is no theme, or if it can't be loaded. */
export function showStylesheet(theme?: ThemeStylesheet): void {
  ownAddress ??= findLinks(OWN)[0]?.href;
  const fail = (): void => {
    showStylesheet();
    theme?.onFailure();
  };
  const isReplaced = Boolean(theme?.isOverride && ownAddress);
  show(OWN, isReplaced ? theme?.address : ownAddress, fail);
  show(ADDED, isReplaced ? undefined : theme?.address, fail);
}
