/** Selected list and filter of the contacts, as in their route. */
export interface ContactsPlace {
  readonly objectType: string;
  /** The last filter of each type. */
  readonly filters: ReadonlyMap<string, string>;
}

export const ALL_MEMBERS = "root";
export const FIRST_PLACE: ContactsPlace = { objectType: "members", filters: new Map() };

export const filterOf = ({ objectType, filters }: ContactsPlace): string =>
  filters.get(objectType) ?? (objectType === "members" ? ALL_MEMBERS : "joined");

/** Applies a route. Missing parts keep their previous values. */
export function follow(
  place: ContactsPlace,
  { objectType = place.objectType, filterType }: { objectType?: string; filterType?: string },
): ContactsPlace {
  const isKnown = !filterType || place.filters.get(objectType) === filterType;
  if (isKnown && objectType === place.objectType) return place;
  const filters = isKnown ? place.filters : new Map(place.filters).set(objectType, filterType);
  return { objectType, filters };
}
