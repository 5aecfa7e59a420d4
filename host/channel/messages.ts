/** Messages between pages and the main process. */

/** Sent by a page over the WebSocket. Calls carry an id, which the answer repeats. */
export type PageMessage =
  | ["invoke", id: number, channel: string, ...args: unknown[]]
  | ["send", channel: string, ...args: unknown[]];

export type MainMessage =
  | ["push", channel: string, ...args: unknown[]]
  | ["answer", id: number, value: unknown]
  | ["failure", id: number, message: string]
  /** Tells the page to fetch a large answer over HTTP, so that it doesn't block small ones. */
  | ["fetch", id: number, key: string];

/** The HTTP response to a synchronous call or to a call with large data. */
export type DirectAnswer = ["answer", value: unknown] | ["failure", message: string];

/** What a new page receives before it connects. */
export interface Greeting {
  /** Address of the page's channel, including the secret key. */
  address: string;
  /** Address of the window's icon. */
  icon: string | null;
}

/**
 * Pages request the greeting from this address. The main process intercepts the request through the
 * debugging protocol, so it never reaches the network. Browsers block this port, so no other
 * program can answer it.
 */
export const greetingAddress = "http://127.0.0.1:9/tavrix/greeting";

/** Data of this size is sent in HTTP requests instead of over the WebSocket. */
export const largeData = 256 * 1024;

/**
 * Prefix of channels between the host and its own page scripts, which the application doesn't see.
 */
export const hostPrefix = "host:";

export const sizeOf = (bytes: readonly Uint8Array[]): number =>
  bytes.reduce((sum, { length }) => sum + length, 0);
