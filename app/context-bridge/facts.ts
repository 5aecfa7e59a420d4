import { asksNow } from "./channels";

/** Facts about the machine, read once per page: they don't change while the application runs. */
export const facts = asksNow("local:start")();
