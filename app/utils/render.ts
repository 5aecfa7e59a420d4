/** Stands in front of an element that is shown only under a condition. */
export const renderIf = (condition: unknown): true | null => (condition ? true : null);
