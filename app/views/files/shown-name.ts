/**
 * Direction marks are removed, because they can make a program such as "holiday[…]gnp.exe" look
 * like a picture.
 */
const TURNING_MARKS = /[\u202a-\u202e\u2066-\u2069]/g;

/** Returns a file name that is safe to display. */
export const toShownName = (name: string): string => name.replace(TURNING_MARKS, "");
