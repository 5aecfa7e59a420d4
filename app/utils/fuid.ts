const EPOCH = 1_595_904_404_862;

let counter = 0;
const nextCount = (): number => counter++ % 1000;

let latestSequence = 0;

/** Returns an increasing number, for ordering elements by creation. */
export function timeSequence(): number {
  latestSequence = Math.max((Date.now() - EPOCH) * 1000 + nextCount(), latestSequence + 1);
  return latestSequence;
}

const ID_STEPS_PER_MILLISECOND = 100_000_000;

export const fuidAsNumber = (): number =>
  (Date.now() - EPOCH) * ID_STEPS_PER_MILLISECOND +
  Math.floor(Math.random() * 100_000) * 1000 +
  nextCount();

const MEMORY_TIME = 1000;
const given = new Set<string>();
let givenSince = 0;

/**
 * Returns a text that is unique in this page. Rounding leaves about 2,000 different values per
 * millisecond, so repeated ones are generated again.
 */
export default function fuid(): string {
  if (Math.abs(Date.now() - givenSince) > MEMORY_TIME) {
    given.clear();
    givenSince = Date.now();
  }
  let id = fuidAsNumber().toString(36);
  for (let later = 1; given.has(id); later++) {
    id = (fuidAsNumber() + later * ID_STEPS_PER_MILLISECOND).toString(36);
  }
  given.add(id);
  return id;
}
