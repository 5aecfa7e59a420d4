/** Ids from here on belong to messages that exist only on this machine; server ids are far smaller. */
const LOCAL_ID_BASE = Math.floor(Number.MAX_SAFE_INTEGER / 2);

let nextLocalId = Math.floor(LOCAL_ID_BASE + Date.now() / 2) + 1;

export const createLocalID = (): number => nextLocalId++;

/** Later ids are higher than this one, also when the clock was set back since it was made. */
export function skipLocalID(id: number): void {
  nextLocalId = Math.max(nextLocalId, id + 1);
}

export const isLocalID = (id: number): boolean => id >= LOCAL_ID_BASE;
