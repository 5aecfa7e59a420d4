/** What pages and the main process say to each other; each message is a list of this form. */

/** From a page over the socket. Calls with an answer carry a number, which the answer repeats. */
export type PageMessage =
  | ["invoke", id: number, channel: string, ...args: unknown[]]
  | ["send", channel: string, ...args: unknown[]];

export type MainMessage =
  | ["push", channel: string, ...args: unknown[]]
  | ["answer", id: number, value: unknown]
  | ["failure", id: number, message: string]
  /** The answer is large: the page fetches it, and small ones go on meanwhile. */
  | ["fetch", id: number, key: string];

/** The answer to a call that the page waits for, or that came with large data. */
export type DirectAnswer = ["answer", value: unknown] | ["failure", message: string];

/** What a new page is told when it asks who it is. */
export interface Greeting {
  /** Where its channel is, with the key that is good for this page alone. */
  address: string;
  /** The address of its window's icon, if it has one. */
  icon: string | null;
}

/**
 * Pages ask here, and the main process answers in the browser's place: the request never reaches
 * the network. Browsers refuse this port, so nobody else can answer either.
 */
export const greetingAddress = "http://127.0.0.1:9/tavrix/greeting";

/** Larger data travels over requests of its own. */
export const largeData = 256 * 1024;

/** Calls of the host's own page half; the application never sees them. */
export const hostPrefix = "host:";

export const sizeOf = (bytes: readonly Uint8Array[]): number =>
  bytes.reduce((sum, { length }) => sum + length, 0);
