/** They make "holiday[…]gnp.exe" look like a picture. */
const TURNING_MARKS = /[\u202a-\u202e\u2066-\u2069]/g;

/** A file's name as people may see it. */
export const toShownName = (name: string): string => name.replace(TURNING_MARKS, "");
