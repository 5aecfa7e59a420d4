/**
 * Access to desktop services by their dotted path, for modules that also run in pages without a
 * platform facade, such as tests.
 */
interface Facade {
  has(path: string): boolean;
  call(path: string, ...args: readonly unknown[]): unknown;
}

const facade = (): Facade | undefined => Reflect.get(globalThis, "$platform");

export const hasDesktopService = (path: string): boolean => facade()?.has(path) ?? false;

/** Does nothing if the service is missing. */
export const callDesktopService = (path: string, ...args: readonly unknown[]): unknown =>
  facade()?.call(path, ...args);
