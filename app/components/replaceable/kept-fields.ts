/** Keeps what people type while the views around it are created again. */
import { flushSync } from "react-dom";

type TextField = HTMLInputElement | HTMLTextAreaElement;

const FIELDS =
  "input:not([type=checkbox], [type=radio], [type=file]), textarea, [contenteditable=true]";

const isTextField = (field: Element | null | undefined): field is TextField =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement;

/** Returns all fields by their place. A field that is created again has the same one. */
function findFields(): ReadonlyMap<string, HTMLElement> {
  const fields = new Map<string, HTMLElement>();
  for (const field of document.querySelectorAll<HTMLElement>(FIELDS)) {
    const around = field.parentElement?.closest("[id]")?.id;
    const names = ["id", "name", "placeholder"].map((name) => field.getAttribute(name));
    let place = JSON.stringify([around, field.tagName, names]);
    while (fields.has(place)) place += "+";
    fields.set(place, field);
  }
  return fields;
}

/** React only notices a new value if it isn't set through the element itself. */
function write(field: TextField, value: string): void {
  const own = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(field), "value");
  own?.set?.call(field, value);
  field.dispatchEvent(new Event("input", { bubbles: true }));
}

/**
 * Runs a change that creates views again. Their text fields keep their text, and the focus its place.
 * Send boxes restore their text themselves.
 */
export function keepTyped(change: () => void): void {
  const { activeElement } = document;
  const before = [...findFields()].map(([place, field]) => {
    const value = isTextField(field) ? field.value : "";
    return { place, field, value };
  });
  flushSync(change);
  const now = findFields();
  const findNext = (field: Element | null): Element | null | undefined =>
    field?.isConnected ? field : now.get(before.find((each) => each.field === field)?.place ?? "");
  for (const { field, value } of before) {
    const next = findNext(field);
    if (next !== field && isTextField(next) && next.value !== value) write(next, value);
  }
  // A send box that is created again takes the focus.
  const next = findNext(activeElement);
  if (next instanceof HTMLElement && next !== document.activeElement) next.focus();
}
