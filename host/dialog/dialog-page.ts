/** Shared by the pages of the host's own dialogs. */
import { lookRules } from "@host/look";

export const dialogStyle = `
:root { ${lookRules} }
body { margin: 0; background: var(--own-surface-raised); cursor: default; user-select: none; }
main { box-sizing: border-box; width: max-content; min-width: 300px; max-width: 460px; padding: 20px; }
main::after { content: ""; position: fixed; inset: 0; border: 1px solid var(--own-line-strong); pointer-events: none; }
p { margin: 0; white-space: pre-wrap; overflow-wrap: anywhere; user-select: text; }
p + p { margin-top: 8px; color: var(--own-text-secondary); }
p:has(+ p):first-child { font-size: 14px; font-weight: 600; }
label { display: flex; align-items: center; gap: 8px; margin-top: 16px; }
input { width: 15px; height: 15px; margin: 0; accent-color: var(--own-accent); }
footer { display: flex; flex-wrap: wrap; justify-content: flex-end; gap: 8px; margin-top: 20px; }
button {
  min-width: 72px; height: 28px; padding: 0 12px; border: 0; border-radius: 5px;
  background: none; box-shadow: inset 0 0 0 1px var(--own-line-strong);
  color: var(--own-text); font: inherit;
}
button:hover { background: var(--own-hover); }
button:active { background: var(--own-press); }
button.primary { background: var(--own-accent); box-shadow: none; color: var(--own-text-on-fill); }
button.primary:hover { background: var(--own-accent-hover); }
button.primary:active { background: var(--own-accent-active); }
.files { width: 460px; }
.files > :is(select, input) {
  box-sizing: border-box; width: 100%; height: 28px; margin: 10px 0 0; padding: 4px 8px;
  border: 1px solid var(--own-line-strong); border-radius: 5px;
  background: var(--own-surface); color: var(--own-text); font: inherit;
}
.files > select { height: 240px; }
.files > p { min-height: 20px; }
.files > .note { min-height: 40px; margin-top: 8px; }
:focus-visible { outline: 2px solid var(--own-focus); outline-offset: 2px; }
`;

/** Its source text is injected into the page, so it can only use its arguments. */
export function createElement<Name extends keyof HTMLElementTagNameMap>(
  name: Name,
  members: Partial<HTMLElementTagNameMap[Name]>,
  ...children: Node[]
): HTMLElementTagNameMap[Name] {
  const element = Object.assign(document.createElement(name), members);
  element.append(...children);
  return element;
}
export type CreateElement = typeof createElement;
