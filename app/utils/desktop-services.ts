/**
 * The desktop services that a page may have, by the dotted path under which its platform facade
 * offers them. For modules that also work in a page without a facade, such as a test.
 */
interface Facade {
  has(path: string): boolean;
  call(path: string, ...args: readonly unknown[]): unknown;
}

const facade = (): Facade | undefined => Reflect.get(globalThis, "$platform");

export const hasDesktopService = (path: string): boolean => facade()?.has(path) ?? false;

/** Nothing when the service is missing: ask first where that makes a difference. */
export const callDesktopService = (path: string, ...args: readonly unknown[]): unknown =>
  facade()?.call(path, ...args);
