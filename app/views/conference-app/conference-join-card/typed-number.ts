import { addSpaceForConferenceNumber } from "@/core/conference/conference-number";

export interface TypedNumber {
  readonly digits: string;
  /** The digits in groups. */
  readonly text: string;
  /** Where the caret belongs: behind the same digit as before. */
  readonly caret: number;
}

const readDigits = (text: string): string => text.replace(/\D/g, "");

/** Groups a number while somebody types it, and drops whatever else they type or paste. */
export function readTypedNumber(typed: string, caretBefore = typed.length): TypedNumber {
  const digits = readDigits(typed);
  const text = addSpaceForConferenceNumber(digits);
  const before = readDigits(typed.slice(0, caretBefore)).length;
  let caret = 0;
  while (readDigits(text.slice(0, caret)).length < before) caret += 1;
  return { digits, text, caret };
}
