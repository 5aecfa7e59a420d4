import { lookRules } from "@host/look";

export interface MessageView {
  title: string;
  /** If there are several texts, the first one is a heading. */
  texts: string[];
  buttons: string[];
  defaultId: number;
  cancelId: number;
  checkbox: { label: string; isChecked: boolean } | null;
}

export interface MessageAnswer {
  response: number;
  checkboxChecked: boolean;
}

export interface MessagePage {
  size: { width: number; height: number };
  answer: Promise<MessageAnswer>;
}

export const messageStyle = `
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
:focus-visible { outline: 2px solid var(--own-focus); outline-offset: 2px; }
`;

/** Its source text is injected into the box's page, so it can only use its arguments. */
export function fillMessagePage(view: MessageView, style: string): MessagePage {
  const create = <Name extends keyof HTMLElementTagNameMap>(
    name: Name,
    members: Partial<HTMLElementTagNameMap[Name]>,
    ...children: Node[]
  ): HTMLElementTagNameMap[Name] => {
    const element = Object.assign(document.createElement(name), members);
    element.append(...children);
    return element;
  };
  let finish: (answer: MessageAnswer) => void = () => {};
  const answer = new Promise<MessageAnswer>((resolve) => {
    finish = resolve;
  });
  const { checkbox, texts } = view;
  const input = create("input", { type: "checkbox", checked: checkbox?.isChecked ?? false });
  const choose = (response: number) => finish({ response, checkboxChecked: input.checked });

  const paragraphs = texts.map((textContent) => create("p", { textContent }));
  const buttons = view.buttons.map((label, index) =>
    create("button", {
      textContent: label,
      className: index === view.defaultId ? "primary" : "",
      onclick: () => choose(index),
    }),
  );
  const main = create("main", {}, ...paragraphs);
  if (checkbox) {
    const label = document.createTextNode(checkbox.label);
    main.append(create("label", {}, input, label));
  }
  main.append(create("footer", {}, ...buttons));

  document.title = view.title;
  document.head.append(create("style", { textContent: style }));
  document.body.replaceChildren(main);
  buttons[view.defaultId]?.focus();
  document.addEventListener("keydown", (event) => {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    const focused = buttons.findIndex((button) => button.matches(":focus"));
    if (event.key === "Escape") choose(view.cancelId);
    else if (event.key === "Enter" && focused < 0) choose(view.defaultId);
    else if (step && focused >= 0) buttons[focused + step]?.focus();
  });
  document.addEventListener("contextmenu", (event) => event.preventDefault());
  // Closing the window counts as cancelling. The main process closes it after reading the answer.
  window.addEventListener("beforeunload", (event) => {
    event.preventDefault();
    choose(view.cancelId);
  });
  const { width, height } = main.getBoundingClientRect();
  return { size: { width: Math.ceil(width), height: Math.ceil(height) }, answer };
}
