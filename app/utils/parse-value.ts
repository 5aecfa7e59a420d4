/** Parses a text as JSON, or returns it unchanged if it isn't valid. */
export const parseValue = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
};
