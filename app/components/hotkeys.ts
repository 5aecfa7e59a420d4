/**
 * Keyboard shortcuts within a page. They belong to named scopes, of which one is active at a time.
 * A text field with a scope activates it while it has the focus; shortcuts don't work in other
 * fields.
 */
import hotkeys from "hotkeys-js";
import { isComposing } from "./keys";

/** Return false to prevent the key's default action. */
export type HotkeyHandler = (event: KeyboardEvent) => unknown;
/** Handlers by key combination, such as "up", "ctrl+s" or "enter,esc". */
export type Hotkeys = Readonly<Record<string, HotkeyHandler>>;

const FIELDS = new Set(["INPUT", "TEXTAREA", "SELECT"]);

/** Decides for each key event whether shortcuts run, and in which scope. */
hotkeys.filter = (event) => {
  if (isComposing(event)) return false;
  const { target } = event;
  if (!(target instanceof HTMLElement) || !FIELDS.has(target.tagName.toUpperCase())) return true;
  const scope = target.dataset.hotkeyScope;
  if (!scope) return false;
  hotkeys.setScope(scope);
  return true;
};

/**
 * Binds keys in a scope, or in all scopes if it is empty.
 *
 * @returns a function that removes the bindings
 */
export function bindHotkeys(scope: string, bindings: Hotkeys): () => void {
  const bound = Object.entries(bindings).map(([keys, handler]) => {
    const method = (event: KeyboardEvent): boolean | undefined =>
      handler(event) === false ? false : undefined;
    hotkeys(keys, scope || "all", method);
    return { keys, method };
  });
  return () => {
    for (const { keys, method } of bound) hotkeys.unbind(keys, scope || "all", method);
  };
}

export const setScope = (scope: string): void => hotkeys.setScope(scope || "all");

/** Removes all bindings of a scope. */
export const deleteScope = (scope: string): void => hotkeys.deleteScope(scope);
