/**
 * All operations that the main thread can call. Arguments and results are copied between the
 * threads.
 */
import { createCaptureOperations } from "./capture";
import { createClipboardOperations } from "./clipboard";
import type { XConnection } from "./connection";
import { createDialogOperations } from "./dialogs";
import { createDisplayOperations } from "./displays";
import { createGripOperations } from "./grips";
import type { Tell } from "./news";
import { createShortcutOperations } from "./shortcuts";
import { createWindowOperations } from "./windows";

export async function createOperations(connection: XConnection, tell: Tell) {
  const displays = createDisplayOperations(connection, tell);
  return {
    ...createWindowOperations(connection, tell, displays.readDesktop),
    ...createCaptureOperations(connection),
    ...displays,
    ...createDialogOperations(connection),
    ...createGripOperations(connection),
    ...createShortcutOperations(connection, tell),
    ...(await createClipboardOperations(connection)),
  };
}

export type Operations = Awaited<ReturnType<typeof createOperations>>;
