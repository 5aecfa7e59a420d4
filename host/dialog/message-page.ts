import type { CreateElement } from "./dialog-page";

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

/** Its source text is injected into the box's page, so it can only use its arguments. */
export function fillMessagePage(view: MessageView, create: CreateElement): MessagePage {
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
