/** Smallest id of messages that exist only on this computer. Server ids are far smaller. */
const LOCAL_ID_BASE = Math.floor(Number.MAX_SAFE_INTEGER / 2);

let nextLocalId = Math.floor(LOCAL_ID_BASE + Date.now() / 2) + 1;

export const createLocalID = (): number => nextLocalId++;

/** Makes all later ids larger than this one, even if the clock was set back. */
export function skipLocalID(id: number): void {
  nextLocalId = Math.max(nextLocalId, id + 1);
}

export const isLocalID = (id: number): boolean => id >= LOCAL_ID_BASE;
