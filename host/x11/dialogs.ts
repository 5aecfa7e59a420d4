/** Modal dialogs: their parent window doesn't receive clicks. */
import type { XConnection } from "./connection";

const inputOnly = 2;
const largest = 32767;

export function createDialogOperations(x: XConnection) {
  const { client, root } = x;
  const mask = client.eventMask;
  const events = ["ButtonPress", "ButtonRelease", "PointerMotion", "EnterWindow", "LeaveWindow"];
  const eventMask = events.reduce((sum, name) => sum | (mask[name] ?? 0), 0);
  /** Invisible windows that catch the pointer events of a dialog's parent. */
  const covers = new Map<number, { parent: number; pid: number }>();

  /** Keeps the dialog of another program above its parent. */
  async function attachDialog(id: number): Promise<void> {
    const [[pid], [owner]] = await Promise.all([
      x.readNumbers(id, "_NET_WM_PID"),
      x.readNumbers(id, "WM_TRANSIENT_FOR"),
    ]);
    const cover = [...covers.values()].find((one) => one.pid === pid);
    if (cover && owner === undefined)
      await x.writeNumbers(id, "WM_TRANSIENT_FOR", "WINDOW", [cover.parent]);
  }

  /** Activates the latest dialog of a window. */
  async function activateDialog(parent: number): Promise<void> {
    for (const id of (await x.readNumbers(root, "_NET_CLIENT_LIST")).toReversed()) {
      const [owner] = await x.readNumbers(id, "WM_TRANSIENT_FOR");
      if (owner === parent) return x.tellManager(id, "_NET_ACTIVE_WINDOW", [1, 0, 0, 0, 0]);
    }
  }

  x.onEvent(({ name, wid }) => {
    if (covers.size === 0) return;
    const cover = covers.get(wid);
    // The dialog may have closed in the meantime.
    if (name === "ButtonPress" && cover) activateDialog(cover.parent).catch(() => {});
    else if (name === "PropertyNotify") attachDialog(wid).catch(() => {});
  });

  return {
    /** Must be called before the window is shown. */
    makeDialog: async (dialog: number): Promise<void> => {
      const type = await x.atom("_NET_WM_WINDOW_TYPE_DIALOG");
      await x.writeNumbers(dialog, "_NET_WM_WINDOW_TYPE", "ATOM", [type]);
    },

    /**
     * Blocks the parent of a dialog for the pointer until `uncoverWindow` is called with the result.
     * If another program shows the dialog, its process id is needed.
     */
    coverWindow: (parent: number, pid = 0): number => {
      const cover = client.AllocID();
      client.CreateWindow(cover, parent, 0, 0, largest, largest, 0, 0, inputOnly, 0, { eventMask });
      client.MapWindow(cover);
      covers.set(cover, { parent, pid });
      return cover;
    },

    uncoverWindow: (cover: number): void => {
      client.DestroyWindow(cover);
      covers.delete(cover);
    },
  };
}
