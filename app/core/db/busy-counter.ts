/** Counts running database tasks, so that the database isn't closed before they finish. */
import { callAll } from "@/utils/call-all";

type BusyCallback = (isBusy: boolean) => void;

let running = 0;
let waiting = new Set<BusyCallback>();

export const isDBBusy = (): boolean => running > 0;

function count(change: number): void {
  const wasBusy = isDBBusy();
  running = Math.max(0, running + change);
  if (isDBBusy() === wasBusy) return;
  const callbacks = waiting;
  waiting = new Set();
  callAll([...callbacks].map((callback) => () => callback(isDBBusy())));
}

export const beginDBBusyTask = (): void => count(1);

export const endDBBusyTask = (): void => count(-1);

/** Calls back once, at the next change of the state. */
export function onceDBBusyStatusChanged(callback: BusyCallback): void {
  waiting.add(callback);
}

export async function waitDBNotBusy(): Promise<void> {
  while (isDBBusy()) await new Promise<boolean>(onceDBBusyStatusChanged);
}
