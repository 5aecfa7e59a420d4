/** For conditional elements: `renderIf(condition) && <Element />`. */
export const renderIf = (condition: unknown): true | null => (condition ? true : null);
