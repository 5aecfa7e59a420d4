/**
 * Loopback has many addresses. At this one, which belongs to the running test file, no client finds
 * another server by trying the usual ports.
 */
export const ownAddress = `127.43.${(process.pid >> 8) & 255}.${process.pid & 255}`;
