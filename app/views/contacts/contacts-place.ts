/** What the contacts show, as their route names it: "members" or "groups", and a filter among them. */
export interface ContactsPlace {
  readonly objectType: string;
  /** The last one of each type. */
  readonly filters: ReadonlyMap<string, string>;
}

export const ALL_MEMBERS = "root";
export const FIRST_PLACE: ContactsPlace = { objectType: "members", filters: new Map() };

export const filterOf = ({ objectType, filters }: ContactsPlace): string =>
  filters.get(objectType) ?? (objectType === "members" ? ALL_MEMBERS : "joined");

/** Where a route leads. What it leaves out is as it was the last time. */
export function follow(
  place: ContactsPlace,
  { objectType = place.objectType, filterType }: { objectType?: string; filterType?: string },
): ContactsPlace {
  const isKnown = !filterType || place.filters.get(objectType) === filterType;
  if (isKnown && objectType === place.objectType) return place;
  const filters = isKnown ? place.filters : new Map(place.filters).set(objectType, filterType);
  return { objectType, filters };
}
