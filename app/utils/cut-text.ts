export interface TextPart {
  /** Position in the text. */
  readonly start: number;
  readonly text: string;
  /** Estimated number of lines, for the height. */
  readonly lines: number;
}

const LENGTH = 10_000;
/** Runs of skin tones or soft hyphens, which take much longer than letters. */
const SLOW_RUN = /(?:\u00ad|\p{EMod}){50}/u;
const SLOW_LENGTH = 500;
/** Approximate number of characters per line in a large window. */
const LINE = 150;

const isHighSurrogate = (code: number): boolean => code >= 0xd800 && code < 0xdc00;

/**
 * Returns the end of the last complete line within the limit. A longer line is split, but not
 * within a character.
 */
function findEnd(text: string, start: number, length: number): number {
  const limit = start + length;
  if (limit >= text.length) return text.length;
  // Not `lastIndexOf` with a position, which would search the whole text before it.
  const lineEnd = text.slice(start, limit).lastIndexOf("\n") + 1;
  if (lineEnd > 0) return start + lineEnd;
  return isHighSurrogate(text.charCodeAt(limit - 1)) ? limit - 1 : limit;
}

/** Splits a long text into parts that can be laid out separately. */
export function cutText(text: string): readonly TextPart[] {
  const parts: TextPart[] = [];
  const length = SLOW_RUN.test(text) ? SLOW_LENGTH : LENGTH;
  let start = 0;
  while (start < text.length) {
    const end = findEnd(text, start, length);
    const part = text.slice(start, end);
    const lines = Math.max(part.split("\n").length - 1, Math.ceil(part.length / LINE));
    parts.push({ start, text: part, lines });
    start = end;
  }
  return parts;
}
