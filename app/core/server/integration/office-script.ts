/** Scripts that the client runs in pages of the online editor. */

/** Link that opens the current document for editing. */
export interface EditLink {
  readonly address: string;
  readonly label: string;
}

const SWITCH_SPELL_CHECK_OFF = `
  const map = window.map ?? window.app?.map;
  const command = ".uno:SpellOnline";
  if (map && map.stateChangeHandler?.getItemValue(command) !== "false") map.sendUnoCommand(command);
  localStorage.setItem("SpellOnline", "false");`;

const addEditLink = (link: EditLink): string => `
  const { address, label } = ${JSON.stringify(link)};
  const bar = document.querySelector(".main-nav.readonly");
  const title = bar?.querySelector(".document-title");
  if (!title) return;
  const icon = Object.assign(document.createElement("img"), { src: "images/lc_editdoc.svg", alt: "" });
  const edit = Object.assign(document.createElement("a"), { href: address });
  edit.append(icon, label);
  title.prepend(edit);
  bar.style.display = "block";`;

/** The editor isn't ready yet when its page has loaded. */
const DELAY = 2000;

const later = (code: string): string => `setTimeout(() => {${code}\n}, ${DELAY});`;

export const createOfficeScript = (link: EditLink | null): string =>
  [SWITCH_SPELL_CHECK_OFF, ...(link ? [addEditLink(link)] : [])].map(later).join("\n");
