/** Reads a text as JSON where it parses; any other text stands for itself. */
export const parseValue = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
};
