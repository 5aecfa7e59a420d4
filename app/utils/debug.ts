/**
 * Log levels. Check the flag before building a log message, so that disabled levels cost nothing.
 */
import "./console-style";

export let LOG_LEVEL = 0;
export let DEBUG = false;
export let DEBUG_E = false;
export let DEBUG_W = false;
/** Store changes, socket messages and transfers. */
export let DEBUG_I = false;
/** Everything, including each subscription. */
export let DEBUG_V = false;

/** Can also be called in the console of a running page. */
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
