/**
 * The few desktop services that controls use. Pages publish their platform facade; a control must
 * also work, and be testable, in a page without one.
 */
interface Facade {
  has(path: string): boolean;
  call(path: string, ...args: readonly unknown[]): unknown;
}

const facade = (): Facade | undefined => Reflect.get(globalThis, "$platform");

function call(path: string, ...args: readonly unknown[]): { answer: unknown } | null {
  const platform = facade();
  return platform?.has(path) ? { answer: platform.call(path, ...args) } : null;
}

export function getZoomFactor(): number {
  const factor = Number(call("ui.getZoomFactor")?.answer);
  return factor > 0 ? factor : 1;
}

export function reloadWindow(): void {
  if (!call("ui.reloadWindow")) location.reload();
}

export async function copyText(text: string): Promise<void> {
  const written = call("clipboard.writeText", text);
  await (written ? written.answer : navigator.clipboard.writeText(text));
}
