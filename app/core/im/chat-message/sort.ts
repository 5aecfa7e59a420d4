/** Sorts the list in place by id. Messages without an id come last. */
export const sortChatMessages = <Message extends { readonly id?: number }>(
  messages: Message[],
): Message[] =>
  messages.sort((a, b) => (a.id ?? Number.MAX_SAFE_INTEGER) - (b.id ?? Number.MAX_SAFE_INTEGER));
