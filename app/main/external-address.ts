/**
 * Decides whether an address may be opened outside the application. The system launches programs
 * for many schemes, so only harmless ones are allowed.
 */

/** Embedded web pages may open fewer schemes than the application's own pages. */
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
