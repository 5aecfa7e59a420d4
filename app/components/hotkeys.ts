/**
 * Keyboard shortcuts inside a page. They are bound in named scopes, of which one is active at a
 * time: a field that carries a scope makes it active while people type in it. All other fields keep
 * their keys to themselves.
 */
import hotkeys from "hotkeys-js";
import { isComposing } from "./keys";

/** Answering false stops the key's own effect. */
export type HotkeyHandler = (event: KeyboardEvent) => unknown;
/** From key combinations ("up", "ctrl+s", "enter,esc") to what they do. */
export type Hotkeys = Readonly<Record<string, HotkeyHandler>>;

const FIELDS = new Set(["INPUT", "TEXTAREA", "SELECT"]);

/** Decides for each key event of the page whether shortcuts run, and in which scope. */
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
 * Binds keys in a scope, or in every scope when it is empty.
 * @returns ends these bindings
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

/** Ends everything that was bound in a scope. */
export const deleteScope = (scope: string): void => hotkeys.deleteScope(scope);
