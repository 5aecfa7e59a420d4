/**
 * Attribute of elements with untrusted content, such as the text of a message. All links inside are
 * treated as untrusted, and no element inside can change that.
 */
export const CONTENT_MARK = { "data-from-content": "" } as const;

export const isInContent = (element: Element | null | undefined): boolean =>
  element?.closest("[data-from-content]") != null;
