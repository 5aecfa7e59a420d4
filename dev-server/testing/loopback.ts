/**
 * A loopback address for this test file alone. Clients also try the usual ports of an address, and
 * must not find another server there.
 */
export const ownAddress = `127.43.${(process.pid >> 8) & 255}.${process.pid & 255}`;
