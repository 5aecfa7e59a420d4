/** A shared timer that updates components every minute. It only runs while a component uses it. */

const MINUTE = 60_000;

interface Subscriber {
  readonly callback: (tick: number) => void;
  readonly minutes: number;
  lastFired: number;
}

const subscribers = new Map<symbol, Subscriber>();
let tick = 0;
let timer: ReturnType<typeof setInterval> | undefined;

export const currentTick = (): number => tick;

function beat(): void {
  tick += 1;
  for (const subscriber of subscribers.values()) {
    if (tick - subscriber.lastFired < subscriber.minutes) continue;
    subscriber.lastFired = tick;
    subscriber.callback(tick);
  }
}

export function subscribeMinutes(callback: (tick: number) => void, minutes = 1): symbol {
  const id = Symbol("minute-callback-id");
  subscribers.set(id, { callback, minutes, lastFired: tick });
  timer ??= setInterval(beat, MINUTE);
  return id;
}

export function unsubscribeMinutes(id: symbol): void {
  subscribers.delete(id);
  if (subscribers.size > 0) return;
  clearInterval(timer);
  timer = undefined;
}
