/**
 * Each export of the host is checked against Electron's type of the same name. Members that hand
 * out Electron's own objects can't match those wholly: only what they are called with is checked.
 */
export type Calls<T> = {
  [Member in keyof T]: T[Member] extends (...args: infer Args) => unknown
    ? (...args: Args) => unknown
    : T[Member];
};
