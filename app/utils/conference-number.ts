/** Formats meeting numbers, and reads them as entered by the user. */

export const isConferenceNumber = (text: string): boolean => !Number.isNaN(Number(text));

export const removeStringSpace = (text: string): string => text.replace(/\s/g, "");

/** Groups the last digits: 1234 567 890. */
export const addSpaceForConferenceNumber = (number: string): string =>
  number.replace(/(.)(.{3})$/, "$1 $2").replace(/(.)(.{3} .{3})$/, "$1 $2");
