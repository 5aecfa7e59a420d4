/** Fills in the form of an embedded page. */

type Pairs = readonly (readonly [name: string, value: unknown])[];

/** Runs in the page, and can only use what is defined inside. */
function fillForm(fields: Pairs, events: Pairs): void {
  for (const [selector, value] of fields) {
    for (const field of document.querySelectorAll(selector)) {
      if (field.matches("input, select, textarea")) Object.assign(field, { value });
    }
  }
  for (const [name, selector] of events) {
    for (const element of document.querySelectorAll(String(selector))) {
      element.dispatchEvent(new Event(name));
    }
  }
}

const EVENTS = ["click", "submit", "focus", "input", "paste"];

/** @param data see `PageExtras.injectForm` */
export function buildFormScript(data: Readonly<Record<string, unknown>>): string {
  const fields = Object.entries(data).filter(([name]) => !name.startsWith("$"));
  const events = EVENTS.flatMap((name) => {
    const selector = data[`$${name}`];
    return selector === undefined ? [] : [[name, selector]];
  });
  return `(${fillForm})(${JSON.stringify(fields)}, ${JSON.stringify(events)})`;
}
