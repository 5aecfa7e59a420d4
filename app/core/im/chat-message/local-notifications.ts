/**
 * Server notifications that are shown as messages in the user's bot chat. The server doesn't assign
 * an index to them. Each gets the index of the previous message plus a fraction that is derived
 * from its id, and these indexes are saved on this computer. Notifications of extensions follow the
 * newest one directly, because their ids aren't from the server.
 */
import { isLocalID } from "@/utils/local-id";
import { getStoreItem, setStoreItem } from "@/utils/store";
import type { PlainMessage } from ".";

const FRACTION_PLACES = 10;
const FRACTIONS = 10 ** FRACTION_PLACES;

interface Notifications {
  readonly indexes: number[];
  /** Fractions of the indexes, to recognise notifications that the server sends again. */
  readonly fractions: Set<string>;
  last: PlainMessage | undefined;
  isSaved: boolean;
}

const keyOf = (identify: string, name: string): string =>
  `DATASTORE::${identify}::ChatMessage::${name}`;

/** Floating-point numbers aren't exact, so only ten digits are compared. */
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

/**
 * The smallest step after an index. The server's later notifications have greater fractions, so
 * they still come after this one.
 */
const stepAfter = (index: number): number => index + 2 * Number.EPSILON * Math.max(1, index);

/**
 * Returns an index after a message of the bot chat, or undefined if the notification already has
 * one.
 */
export function placeLocalNotification(
  identify: string,
  id: number,
  behind: number,
): number | undefined {
  const { fractions, indexes } = read(identify);
  if (isLocalID(id)) {
    // The server never sends these again, so they needn't be recognised.
    const index = stepAfter(behind);
    indexes.push(index);
    return index;
  }
  const index = Math.floor(behind) + (id % FRACTIONS) / FRACTIONS;
  const fraction = fractionOf(index);
  if (fractions.has(fraction)) return undefined;
  fractions.add(fraction);
  indexes.push(index);
  return index;
}

/** Must be called after each batch, with the last notification that got an index. */
export function setLastLocalNotification(identify: string, last: PlainMessage): void {
  Object.assign(read(identify), { last, isSaved: false });
}

/**
 * Saves the new indexes. Must only be called after the messages were saved: if a message is lost,
 * the server sends it again, and then it must not count as known.
 */
export function saveLocalNotifications(identify: string): void {
  const notifications = read(identify);
  if (notifications.isSaved) return;
  notifications.isSaved = true;
  try {
    setStoreItem(keyOf(identify, "LOCAL_NOTIFICATION"), notifications.indexes);
    setStoreItem(keyOf(identify, "LAST_LOCAL_NOTIFICATION"), notifications.last);
  } catch (error) {
    console.warn("The indexes of notifications could not be saved.", error);
  }
}
