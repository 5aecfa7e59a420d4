/**
 * Hint of the copy button at code blocks. The language service sets it, because this module can't
 * import texts.
 */
let readHint = (): string => "";

export const getCopyCodeHint = (): string => readHint();

export function setCopyCodeHint(read: () => string): void {
  readHint = read;
}
