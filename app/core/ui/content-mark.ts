/**
 * Attributes of an element that holds what others wrote, such as the rendered text of a message. All
 * links inside it count as written by others; nothing inside can take that back.
 */
export const CONTENT_MARK = { "data-from-content": "" } as const;

export const isInContent = (element: Element | null | undefined): boolean =>
  element?.closest("[data-from-content]") != null;
