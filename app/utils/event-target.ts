/** Whether it is an element, of this page or of another window's: those have classes of their own. */
const isAnyElement = (target: unknown): target is Element =>
  typeof target === "object" && target !== null && "closest" in target;

/** The element that an event of any window happened on. */
export const elementOf = (target: unknown): Element | null =>
  isAnyElement(target) ? target : null;
