/**
 * Everything that the main thread can ask of the X server. A service adds its own operations by
 * one line here; each gets the connection, and what it returns goes back as a copy.
 */
import type { XConnection } from "./connection";
import type { Tell } from "./news";
import { createWindowOperations } from "./windows";

export function createOperations(connection: XConnection, tell: Tell) {
  return {
    ...createWindowOperations(connection, tell),
  };
}

export type Operations = ReturnType<typeof createOperations>;
