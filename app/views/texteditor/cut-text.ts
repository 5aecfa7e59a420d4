export interface TextPart {
  /** Where it begins in the text. */
  readonly start: number;
  readonly text: string;
  /** How high it will be, roughly. */
  readonly lines: number;
}

const LENGTH = 10_000;
/** Characters in a line of a large window. */
const LINE = 150;

const isHighSurrogate = (code: number): boolean => code >= 0xd800 && code < 0xdc00;

/** The end of the last line that fits; a line without an end is cut anywhere but within a character. */
function findEnd(text: string, start: number): number {
  const limit = start + LENGTH;
  if (limit >= text.length) return text.length;
  const lineEnd = text.lastIndexOf("\n", limit - 1) + 1;
  if (lineEnd > start) return lineEnd;
  return isHighSurrogate(text.charCodeAt(limit - 1)) ? limit - 1 : limit;
}

/** Cuts a long text into parts that can be laid out one by one. Together they are the text. */
export function cutText(text: string): readonly TextPart[] {
  const parts: TextPart[] = [];
  let start = 0;
  while (start < text.length) {
    const end = findEnd(text, start);
    const part = text.slice(start, end);
    const lines = Math.max(part.split("\n").length - 1, Math.ceil(part.length / LINE));
    parts.push({ start, text: part, lines });
    start = end;
  }
  return parts;
}
