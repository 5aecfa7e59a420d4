/** Sorts the list in place by id. Messages without an id come last. */
export const sortChatMessages = <Message extends { readonly id?: number }>(
  messages: Message[],
): Message[] =>
  messages.sort((a, b) => (a.id ?? Number.MAX_SAFE_INTEGER) - (b.id ?? Number.MAX_SAFE_INTEGER));

/** Compares messages of one chat. In the bot chat, the ids of notifications aren't in order. */
export const compareInChat = (
  a: { readonly id: number; readonly index: number },
  b: { readonly id: number; readonly index: number },
): number => a.index - b.index || a.id - b.id;
