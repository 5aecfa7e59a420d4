import { addSpaceForConferenceNumber } from "@/utils/conference-number";

export interface TypedNumber {
  readonly digits: string;
  /** Digits in groups. */
  readonly text: string;
  /** New caret position, after the same digit as before. */
  readonly caret: number;
}

/** Japanese input methods write wide digits. */
const readDigits = (text: string): string => text.normalize("NFKC").replace(/\D/g, "");

/** Groups the digits of a number during typing, and removes all other characters. */
export function readTypedNumber(typed: string, caretBefore = typed.length): TypedNumber {
  const digits = readDigits(typed);
  const text = addSpaceForConferenceNumber(digits);
  const before = readDigits(typed.slice(0, caretBefore)).length;
  let caret = 0;
  while (readDigits(text.slice(0, caret)).length < before) caret += 1;
  return { digits, text, caret };
}
