/** Also recognises elements of other windows, which aren't instances of this page's classes. */
const isAnyElement = (target: unknown): target is Element =>
  typeof target === "object" && target !== null && "closest" in target;

/** The element that an event of any window happened on. */
export const elementOf = (target: unknown): Element | null =>
  isAnyElement(target) ? target : null;
