/**
 * The browser shows the address of a link under the pointer, or with the focus, in a corner of the
 * window. It has no setting for that, but leaves out links that are editable or have no address.
 */
type Link = HTMLAnchorElement | HTMLAreaElement;

/** Editors watch their own content for changes, and the browser shows no addresses there. */
const isLink = (target: unknown): target is Link =>
  (target instanceof HTMLAnchorElement || target instanceof HTMLAreaElement) &&
  target.hasAttribute("href") &&
  !target.closest("[contenteditable]");

const findLink = (event: Event): Link | null => event.composedPath().find(isLink) ?? null;

const EDITABLE = "-webkit-user-modify";

/** Typing there doesn't concern the link under the pointer. */
const FIELDS = "input, textarea, [contenteditable]";

/** The link under the pointer. */
let hovered: Link | null = null;
/** The link that is editable for now. */
let editable: Link | null = null;
let hidesFocus = false;
let withoutAddress: { link: Link; address: string } | null = null;

/** Means 0, and differs from what pages write, so that theirs is never removed. */
const OWN_TAB_INDEX = "+0";

/** Covers the time in which the pointer rests: the browser looks again after each layout. */
function makeEditable(): void {
  if (!hovered || editable) return;
  const selection = getSelection();
  // A click in a text leaves an empty selection, which would appear as a caret.
  if (selection?.isCollapsed && hovered.contains(selection.anchorNode)) selection.removeAllRanges();
  // Other selections would shrink to the part outside the editable link.
  if (selection?.containsNode(hovered, true)) return;
  editable = hovered;
  // The browser marks the focus of editable elements, also after a click.
  hidesFocus = editable.matches(":focus:not(:focus-visible)") && !editable.style.outline;
  if (hidesFocus) editable.style.outline = "none";
  editable.style.setProperty(EDITABLE, "read-write");
}

function endEditable(): void {
  if (!editable) return;
  editable.style.removeProperty(EDITABLE);
  if (hidesFocus) editable.style.removeProperty("outline");
  if (editable.getAttribute("style") === "") editable.removeAttribute("style");
  // Updates the style, without which Enter wouldn't open the link.
  getComputedStyle(editable).getPropertyValue(EDITABLE);
  editable = null;
}

function returnAddress(): void {
  if (!withoutAddress) return;
  const { link, address } = withoutAddress;
  withoutAddress = null;
  if (!link.hasAttribute("href")) link.setAttribute("href", address);
  if (link.getAttribute("tabindex") === OWN_TAB_INDEX) link.removeAttribute("tabindex");
}

/** Covers the event itself, after which the browser looks. The next frame shows a link again. */
function takeAddress(link: Link): void {
  withoutAddress = { link, address: link.getAttribute("href") ?? "" };
  // Without an address, a focused link would lose the focus with the next layout.
  if (link.matches(":focus") && !link.hasAttribute("tabindex"))
    link.setAttribute("tabindex", OWN_TAB_INDEX);
  link.removeAttribute("href");
  requestAnimationFrame(returnAddress);
}

function handlePointer(event: MouseEvent): void {
  returnAddress();
  const link = findLink(event);
  if (link !== hovered) {
    endEditable();
    hovered = link;
  }
  if (!link) return;
  if (event.buttons === 0) makeEditable();
  takeAddress(link);
}

function handleFocus(event: FocusEvent): void {
  returnAddress();
  const link = findLink(event);
  if (link) takeAddress(link);
}

/**
 * Makes the browser look at the link again, which removes an address that appeared while the link
 * was an ordinary one. It does that after each layout.
 */
function lookAgain(): void {
  const box = document.createElement("i");
  box.style.position = "fixed";
  document.documentElement.append(box);
  box.getBoundingClientRect();
  box.remove();
}

/** While a button is pressed, the user may be selecting text or dragging the link. */
const presses = ["pointerdown", "mousedown", "dragstart", "dragenter"];
const otherInput = ["mouseup", "click", "auxclick", "contextmenu", "keydown", "beforeinput"];

/** Makes the link an ordinary one before anything happens to it. */
function handleInput({ type, target }: Event): void {
  returnAddress();
  const isTyping = type === "keydown" || type === "beforeinput";
  if (isTyping && target instanceof Element && target.matches(FIELDS)) return;
  endEditable();
  if (presses.includes(type)) return;
  setTimeout(() => {
    makeEditable();
    if (editable) lookAgain();
  });
}

export function hideLinkAddresses(): void {
  // After the page's own listeners, which would see a link without an address.
  window.addEventListener("mouseover", handlePointer, { passive: true });
  window.addEventListener("mousemove", handlePointer, { passive: true });
  window.addEventListener("focusin", handleFocus);
  for (const type of [...presses, ...otherInput])
    window.addEventListener(type, handleInput, { capture: true, passive: true });
}
