/**
 * Server notifications that became messages of the user's bot chat. They have no place of their own
 * there: each gets the index of the message before it plus a fraction made of its id, and this
 * machine remembers these indexes.
 */
import { getStoreItem, setStoreItem } from "@/utils/store";
import type { PlainMessage } from ".";

const FRACTION_PLACES = 10;
/** Ids that were made here are larger than what fits behind the point. */
const FRACTIONS = 10 ** FRACTION_PLACES;

interface Notifications {
  readonly indexes: number[];
  /** By fraction, to recognise a notification that comes again. */
  readonly fractions: Set<string>;
  last: PlainMessage | undefined;
  isSaved: boolean;
}

const keyOf = (identify: string, name: string): string =>
  `DATASTORE::${identify}::ChatMessage::${name}`;

/** An index is never exact behind the point: ten places tell. */
const fractionOf = (index: number): string =>
  (index - Math.floor(index)).toFixed(FRACTION_PLACES).slice(2);

const isMessage = (value: unknown): value is PlainMessage =>
  typeof value === "object" && value !== null && "id" in value && "index" in value;

const known = new Map<string, Notifications>();

function read(identify: string): Notifications {
  let notifications = known.get(identify);
  if (!notifications) {
    const stored = getStoreItem(keyOf(identify, "LOCAL_NOTIFICATION"), []);
    const indexes = Array.isArray(stored) ? stored.filter(Number.isFinite) : [];
    const last = getStoreItem(keyOf(identify, "LAST_LOCAL_NOTIFICATION"));
    const fractions = new Set(indexes.map(fractionOf));
    const isSaved = true;
    notifications = { indexes, fractions, last: isMessage(last) ? last : undefined, isSaved };
    known.set(identify, notifications);
  }
  return notifications;
}

export const getLocalNotificationIndexes = (identify: string): readonly number[] =>
  read(identify).indexes;

export const getLastLocalNotification = (identify: string): PlainMessage | undefined =>
  read(identify).last;

/** The place behind a message of the bot chat; nothing when this notification has one already. */
export function placeLocalNotification(
  identify: string,
  id: number,
  behind: number,
): number | undefined {
  const index = Math.floor(behind) + (id % FRACTIONS) / FRACTIONS;
  const { fractions, indexes } = read(identify);
  const fraction = fractionOf(index);
  if (fractions.has(fraction)) return undefined;
  fractions.add(fraction);
  indexes.push(index);
  return index;
}

/** To be called after each batch with the last one that got a place. */
export function setLastLocalNotification(identify: string, last: PlainMessage): void {
  Object.assign(read(identify), { last, isSaved: false });
}

/**
 * Writes down what has been placed since the last time. Only once the messages themselves are saved: of
 * one that is lost with this page the server tells again, and then it must not seem known.
 */
export function saveLocalNotifications(identify: string): void {
  const notifications = read(identify);
  if (notifications.isSaved) return;
  notifications.isSaved = true;
  try {
    setStoreItem(keyOf(identify, "LOCAL_NOTIFICATION"), notifications.indexes);
    setStoreItem(keyOf(identify, "LAST_LOCAL_NOTIFICATION"), notifications.last);
  } catch (error) {
    console.warn("The places of notifications could not be saved.", error);
  }
}
