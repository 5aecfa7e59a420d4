/**
 * The level flags. Test the flag of a message's kind before building anything to log: a lower
 * level then costs nothing.
 */
import "./console-style";

export let LOG_LEVEL = 0;
export let DEBUG = false;
/** Errors. */
export let DEBUG_E = false;
/** Warnings. */
export let DEBUG_W = false;
/** Store changes, messages on the socket, transfers. */
export let DEBUG_I = false;
/** Everything, down to single subscriptions. */
export let DEBUG_V = false;

/** Also reachable in a running page's console; counts from the next message on. */
export function setDebugLogLevel(level = 3): number {
  LOG_LEVEL = level;
  DEBUG = level > 0;
  DEBUG_E = level >= 1;
  DEBUG_W = level >= 2;
  DEBUG_I = level >= 3;
  DEBUG_V = level >= 4;
  Object.assign(globalThis, { LOG_LEVEL, DEBUG, DEBUG_E, DEBUG_W, DEBUG_I, DEBUG_V });
  return level;
}

setDebugLogLevel();
Object.assign(globalThis, { $setDebugLogLevel: setDebugLogLevel });
