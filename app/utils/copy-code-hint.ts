/**
 * The hint of the copy control beside a code block. Texts belong to a later row, so the language
 * service hands this one in.
 */
let readHint = (): string => "";

export const getCopyCodeHint = (): string => readHint();

export function setCopyCodeHint(read: () => string): void {
  readHint = read;
}
