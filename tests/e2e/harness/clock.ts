import type { Page } from "playwright-core";

/** Sets the clock that a page sees, in milliseconds from the real one, until the page is loaded anew. */
export const setClock = (page: Page, ahead: number): Promise<void> =>
  page.evaluate((shift) => {
    const { RealDate = Date } = globalThis as { RealDate?: DateConstructor };
    const now = (): number => RealDate.now() + shift;
    const ShiftedDate = new Proxy(RealDate, {
      construct: (target, args, newTarget) =>
        Reflect.construct(target, args.length > 0 ? args : [now()], newTarget),
      get: (target, name) => (name === "now" ? now : Reflect.get(target, name)),
    });
    Object.assign(globalThis, { RealDate, Date: ShiftedDate });
  }, ahead);
