/**
 * Converts a `Buffer` to a plain `Uint8Array` without copying; plain arrays are sent to pages
 * faster.
 */
export const plainBytes = ({ buffer, byteOffset, length }: Uint8Array): Uint8Array =>
  new Uint8Array(buffer, byteOffset, length);
