/**
 * Checks the host's exports against Electron's types. Members that return Electron's own objects
 * can't match completely, so only their parameters are compared.
 */
export type Calls<T> = {
  [Member in keyof T]: T[Member] extends (...args: infer Args) => unknown
    ? (...args: Args) => unknown
    : T[Member];
};
