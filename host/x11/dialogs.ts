/** Modal dialogs: their parent window doesn't receive clicks. */
import type { XConnection } from "./connection";

const inputOnly = 2;
const largest = 32767;

export function createDialogOperations(x: XConnection) {
  const { client } = x;
  const mask = client.eventMask;
  const events = ["ButtonPress", "ButtonRelease", "PointerMotion", "EnterWindow", "LeaveWindow"];
  const eventMask = events.reduce((sum, name) => sum | (mask[name] ?? 0), 0);
  /** Invisible windows that cover the parent and catch its pointer events, by dialog. */
  const covers = new Map<number, number>();

  x.onEvent(({ name, wid }) => {
    if (name !== "ButtonPress") return;
    for (const [dialog, cover] of covers)
      if (cover === wid) x.tellManager(dialog, "_NET_ACTIVE_WINDOW", [1, 0, 0, 0, 0]);
  });

  return {
    /** Must be called before the window is shown. */
    beginDialog: async (dialog: number, parent: number | null): Promise<void> => {
      const type = await x.atom("_NET_WM_WINDOW_TYPE_DIALOG");
      await x.writeNumbers(dialog, "_NET_WM_WINDOW_TYPE", "ATOM", [type]);
      if (parent === null) return;
      const cover = client.AllocID();
      client.CreateWindow(cover, parent, 0, 0, largest, largest, 0, 0, inputOnly, 0, { eventMask });
      client.MapWindow(cover);
      covers.set(dialog, cover);
    },

    endDialog: (dialog: number): void => {
      const cover = covers.get(dialog);
      if (cover) client.DestroyWindow(cover);
      covers.delete(dialog);
    },
  };
}
