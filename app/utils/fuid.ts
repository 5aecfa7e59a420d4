const EPOCH = 1_595_904_404_862;

let counter = 0;
const nextCount = (): number => counter++ % 1000;

let latestSequence = 0;

/** An order number for something placed now: every one is larger than those before it. */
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
 * A text that is unique in this page. So large a number loses its last digits, which leaves about
 * two thousand texts a millisecond: one that was just given is drawn again, from a later time.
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
