/**
 * What becomes of an address that somebody wants opened outside the application. The system starts
 * programs for many kinds of address, so only harmless ones are handed to it.
 */

/** An embedded web page may name less than the application's own pages. */
type Asker = "application" | "embedded";

export type ExternalAction = "open" | "showInFolder" | "refuse";

const actions: Record<Asker, Record<string, ExternalAction>> = {
  application: {
    "http:": "open",
    "https:": "open",
    "mailto:": "open",
    "tel:": "open",
    "x-apple.systempreferences:": "open",
    "file:": "showInFolder",
  },
  embedded: { "http:": "open", "https:": "open" },
};

export function chooseExternalAction(address: string, asker: Asker): ExternalAction {
  if (!URL.canParse(address)) return "refuse";
  return actions[asker][new URL(address).protocol] ?? "refuse";
}
