import { asksNow } from "./channels";

/** Asked for once, as the page's first call; nothing in it changes while the application runs. */
export const facts = asksNow("local:start")();
