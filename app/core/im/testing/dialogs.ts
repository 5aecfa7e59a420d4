import { type Dialogs, fillDialogs } from "@/core/dialogs";

/** Fills the table of dialogs with those that a test needs. */
export const fillSomeDialogs = (given: Partial<Dialogs>): void => fillDialogs(given as Dialogs);
