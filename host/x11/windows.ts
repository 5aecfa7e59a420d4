/**
 * Manages the browser's windows. New ones are first moved into a hidden window, so that they don't
 * appear before the application shows them.
 */
import type { XEvent } from "x11";
import type { XConnection } from "./connection";
import { type Desktop, intersect, type Monitor } from "./displays";
import type { Rectangle, Tell, WindowStates } from "./news";

/**
 * Properties for the window manager. It removes most of them when a window is hidden, so they are
 * set again each time.
 */
export interface WindowLook extends SizeLimits {
  frame: boolean;
  skipTaskbar: boolean;
  onTop: boolean;
  maximized: boolean;
  fullScreen: boolean;
  /** Covers its monitor, above all other windows and without the window manager. */
  kiosk: boolean;
  transientFor: number | null;
}

export interface FoundWindow {
  id: number;
  /** Device pixels per CSS pixel. */
  scale: number;
}

/** All sizes are in CSS pixels. */
export interface SizeLimits {
  /** With null, the window manager places the window. */
  position: { x: number; y: number } | "center" | null;
  minimumSize: number[];
  maximumSize: number[];
  resizable: boolean;
}

const engineRoles = ["browser", "pop-up"];
const iconic = 3;
const remove = 0;
const add = 1;

/** Builds the property WM_NORMAL_HINTS. The first number tells which of the others are set. */
function buildSizeHints(
  { position, minimumSize, maximumSize, resizable }: SizeLimits,
  size: number[],
): number[] {
  const [hasPosition, hasMinimum, hasMaximum] = [1, 16, 32];
  const [minWidth = 0, minHeight = 0] = resizable ? minimumSize : size;
  const [maxWidth = 0, maxHeight = 0] = resizable ? maximumSize : size;
  const hints = Array<number>(18).fill(0);
  hints[0] =
    (position ? hasPosition : 0) |
    (minWidth + minHeight > 0 ? hasMinimum : 0) |
    (maxWidth + maxHeight > 0 ? hasMaximum : 0);
  hints[5] = minWidth;
  hints[6] = minHeight;
  if (maxWidth + maxHeight > 0) {
    hints[7] = maxWidth || 32767;
    hints[8] = maxHeight || 32767;
  }
  return hints;
}

/** Returns the monitor that shows the largest part of an area, or the primary one. */
function chooseMonitor(monitors: readonly Monitor[], near: Rectangle | null): Monitor | undefined {
  const measure = (monitor: Monitor) => {
    const { width, height } = near ? intersect(monitor, near) : monitor;
    return near ? width * height : 0;
  };
  return monitors.reduce<Monitor | undefined>(
    (best, monitor) => (best && measure(best) >= measure(monitor) ? best : monitor),
    undefined,
  );
}

export function createWindowOperations(
  x: XConnection,
  tell: Tell,
  readDesktop: () => Promise<Desktop>,
) {
  const { client, root } = x;
  const mask = client.eventMask;
  const maskOf = (...names: string[]) => names.reduce((sum, name) => sum | (mask[name] ?? 0), 0);
  const holder = client.AllocID();
  client.CreateWindow(holder, root, -10, -10, 1, 1, 0, 0, 0, 0, { overrideRedirect: 1 });

  let enginePid = 0;
  const held = new Set<number>();
  const ours = new Set<number>();
  let search: { left: number; found(window: FoundWindow): void } | null = null;
  /** The browser sometimes overwrites size limits; these are the values to restore. */
  const limits = new Map<number, SizeLimits>();
  /** Device pixels per CSS pixel, by window. */
  const scales = new Map<number, number>();
  const scale = (id: number, ...measures: number[]) =>
    measures.map((measure) => Math.round(measure * (scales.get(id) ?? 1)));

  async function readText(id: number, name: string) {
    return (await x.readProperty(id, name)).data.toString();
  }

  /** Moves a new window into the hidden one if it belongs to the browser. */
  async function holdBack(id: number) {
    const [pid] = await x.readNumbers(id, "_NET_WM_PID");
    if (pid !== enginePid || held.has(id) || ours.has(id)) return;
    if (!engineRoles.includes(await readText(id, "WM_WINDOW_ROLE"))) return;
    held.add(id);
    client.ReparentWindow(id, holder, 0, 0);
    withdraw(id);
    await matchPlace(id);
  }

  /**
   * Makes the window manager give up a window, also if it is minimised or the manager was only just
   * asked to show it.
   */
  function withdraw(id: number) {
    client.SendEvent(root, 0, maskOf("SubstructureRedirect", "SubstructureNotify"), {
      name: "UnmapNotify",
      event: root,
      wid: id,
      wid1: id,
      fromConfigure: false,
    });
  }

  /** Watches a new window until it is known whether it belongs to the browser. */
  function follow(id: number) {
    client.ChangeWindowAttributes(id, {
      eventMask: maskOf("PropertyChange", "FocusChange", "StructureNotify"),
    });
    // The properties may have been set before the events were selected.
    holdBack(id).catch(() => {});
  }

  /**
   * Follows the windows that exist already. On a busy machine the browser's first one may be among
   * them, even in a frame. Window managers list it only some time after framing it, so this is
   * repeated until the window is found.
   */
  async function followPresent() {
    const [{ children }, managed] = await Promise.all([
      x.ask<{ children: number[] }>("QueryTree", root),
      x.readNumbers(root, "_NET_CLIENT_LIST"),
    ]);
    // A busy window manager may have framed a window after it was held back.
    for (const id of managed) if (!ours.has(id)) held.delete(id);
    for (const id of new Set([...children, ...managed])) follow(id);
  }

  /**
   * Closes a bubble of the browser that is outside the screen, where it would take the keyboard unnoticed.
   * One that asks for space on a full disk belongs to a button that our windows don't have.
   */
  async function closeHiddenBubble(id: number) {
    const [pid] = await x.readNumbers(id, "_NET_WM_PID");
    if (pid !== enginePid || (await readText(id, "WM_WINDOW_ROLE")) !== "bubble") return;
    const { x: left, width } = await readBounds(id);
    if (left + width > 0) return;
    const [protocols, close] = await Promise.all(["WM_PROTOCOLS", "WM_DELETE_WINDOW"].map(x.atom));
    client.SendClientMessage(id, id, protocols, 32, [close, 0, 0, 0, 0], 0);
  }

  async function matchPlace(id: number) {
    const { xPos } = await x.ask<{ xPos: number }>("GetGeometry", id);
    // On high-density screens the position is multiplied by the scale factor.
    if (!search || !held.has(id) || ours.has(id) || xPos < search.left) return;
    ours.add(id);
    const found = { id, scale: xPos / search.left };
    scales.set(id, found.scale);
    search.found(found);
    search = null;
  }

  async function readStates(id: number): Promise<WindowStates> {
    const [states, [state], vertical, fullScreen] = await Promise.all([
      x.readNumbers(id, "_NET_WM_STATE"),
      x.readNumbers(id, "WM_STATE"),
      x.atom("_NET_WM_STATE_MAXIMIZED_VERT"),
      x.atom("_NET_WM_STATE_FULLSCREEN"),
    ]);
    return {
      minimized: state === iconic,
      maximized: states.includes(vertical),
      fullScreen: states.includes(fullScreen),
    };
  }

  /**
   * Returns the position on the screen. Window managers put windows into frames, and the geometry
   * is relative to those.
   */
  async function readBounds(id: number): Promise<Rectangle> {
    const [{ width, height }, { destX, destY }] = await Promise.all([
      x.ask<{ width: number; height: number }>("GetGeometry", id),
      x.ask<{ destX: number; destY: number }>("TranslateCoordinates", id, root, 0, 0),
    ]);
    return { x: destX, y: destY, width, height };
  }

  /** Windows whose bounds are being read, with true if they have moved again since. */
  const moving = new Map<number, boolean>();
  /** Dragging causes hundreds of events, so the bounds are read only once at a time. */
  async function tellBounds(id: number) {
    if (moving.has(id)) {
      moving.set(id, true);
      return;
    }
    moving.set(id, false);
    const bounds = await readBounds(id).catch((error) => {
      moving.delete(id);
      throw error;
    });
    const hasMoved = moving.get(id);
    moving.delete(id);
    if (hasMoved) return tellBounds(id);
    const factor = 1 / (scales.get(id) ?? 1);
    const [left = 0, top = 0, width = 0, height = 0] = [
      bounds.x,
      bounds.y,
      bounds.width,
      bounds.height,
    ].map((measure) => Math.round(measure * factor));
    tell("window", { id, bounds: { x: left, y: top, width, height } });
  }

  async function handleProperty({ wid, atom }: XEvent) {
    const [role, hints, states, state] = await Promise.all([
      x.atom("WM_WINDOW_ROLE"),
      x.atom("WM_NORMAL_HINTS"),
      x.atom("_NET_WM_STATE"),
      x.atom("WM_STATE"),
    ]);
    const chosen = limits.get(wid);
    if (atom === hints && chosen) await writeSizeLimits(wid, chosen);
    if (atom === role && !ours.has(wid)) await holdBack(wid);
    else if ((atom === states || atom === state) && ours.has(wid) && !held.has(wid))
      tell("window", { id: wid, states: await readStates(wid) });
  }

  x.onEvent((event) => {
    switch (event.name) {
      case "CreateNotify":
        if (enginePid === 0 || event.overrideRedirect || event.parent !== root) return;
        follow(event.wid);
        break;
      case "PropertyNotify":
        // The window may have closed in the meantime.
        handleProperty(event).catch(() => {});
        break;
      case "FocusIn":
      case "FocusOut":
        // Ignores modes 1 and 2 (keyboard grabs) and details from 5 (pointer focus).
        if (ours.has(event.wid) && event.mode !== 1 && event.mode !== 2 && event.detail < 5)
          tell("window", { id: event.wid, focused: event.name === "FocusIn" });
        break;
      case "MapNotify":
        // The window manager has put the window into its frame and placed that.
        if (ours.has(event.wid) && !held.has(event.wid)) tellBounds(event.wid).catch(() => {});
        else if (event.overrideRedirect) closeHiddenBubble(event.wid).catch(() => {});
        break;
      case "ConfigureNotify":
        if (held.has(event.wid1)) matchPlace(event.wid1).catch(() => {});
        else if (ours.has(event.wid1)) tellBounds(event.wid1).catch(() => {});
        break;
      case "DestroyNotify":
        held.delete(event.wid);
        ours.delete(event.wid);
        limits.delete(event.wid);
        scales.delete(event.wid);
        kiosks.delete(event.wid);
        break;
    }
  });

  /**
   * Returns the place in the middle of a window's monitor, and shrinks a larger window. New windows open
   * on the monitor of the active window.
   */
  async function fitIntoMonitor(id: number): Promise<number[]> {
    const [neighbour = 0] = held.has(id) ? await x.readNumbers(root, "_NET_ACTIVE_WINDOW") : [id];
    const [{ monitors }, near, { width, height }] = await Promise.all([
      readDesktop(),
      neighbour ? readBounds(neighbour).catch(() => null) : null,
      x.ask<Rectangle>("GetGeometry", id),
    ]);
    const area = chooseMonitor(monitors, near)?.workArea;
    if (!area) return [0, 0];
    // As in Electron, a centred window fits its display. Otherwise nobody could reach its lower end.
    const size = { width: Math.min(width, area.width), height: Math.min(height, area.height) };
    client.ConfigureWindow(id, size);
    return [
      area.x + Math.round((area.width - size.width) / 2),
      area.y + Math.round((area.height - size.height) / 2),
    ];
  }

  async function findPlace(id: number, position: SizeLimits["position"]): Promise<number[]> {
    if (position === "center") return fitIntoMonitor(id);
    return position ? scale(id, position.x, position.y) : [0, 0];
  }

  async function hasManager() {
    return (await x.readNumbers(root, "_NET_SUPPORTING_WM_CHECK")).length > 0;
  }

  /** Returns the states that the window was given. */
  async function writeLook(id: number, look: WindowLook): Promise<number[]> {
    const names = [
      look.maximized && "_NET_WM_STATE_MAXIMIZED_VERT",
      look.maximized && "_NET_WM_STATE_MAXIMIZED_HORZ",
      look.fullScreen && "_NET_WM_STATE_FULLSCREEN",
      look.skipTaskbar && "_NET_WM_STATE_SKIP_TASKBAR",
      look.onTop && "_NET_WM_STATE_ABOVE",
    ].filter((name) => name !== false);
    const states = await Promise.all(names.map(x.atom));
    await Promise.all([
      x.writeNumbers(id, "_MOTIF_WM_HINTS", "_MOTIF_WM_HINTS", [2, 0, look.frame ? 1 : 0, 0, 0]),
      writeSizeLimits(id, look),
      x.writeNumbers(id, "_NET_WM_STATE", "ATOM", states),
      look.transientFor !== null &&
        x.writeNumbers(id, "WM_TRANSIENT_FOR", "WINDOW", [look.transientFor]),
    ]);
    return states;
  }

  async function writeSizeLimits(id: number, chosen: SizeLimits) {
    limits.set(id, chosen);
    const areas = (await readDesktop()).monitors.map(({ workArea }) => workArea);
    const { width, height } = await x.ask<Rectangle>("GetGeometry", id);
    const [minWidth = 0, minHeight = 0] = scale(id, ...chosen.minimumSize);
    const hints = buildSizeHints(
      {
        ...chosen,
        // Windows must fit every display.
        minimumSize: [
          Math.min(minWidth, ...areas.map((area) => area.width)),
          Math.min(minHeight, ...areas.map((area) => area.height)),
        ],
        maximumSize: scale(id, ...chosen.maximumSize),
      },
      [width, height],
    );
    const present = await x.readNumbers(id, "WM_NORMAL_HINTS");
    if (hints.some((hint, index) => hint !== present[index]))
      await x.writeNumbers(id, "WM_NORMAL_HINTS", "WM_SIZE_HINTS", hints);
  }

  /** Windows that cover a monitor, with the window that was focused before. */
  const kiosks = new Map<number, number>();

  async function coverMonitor(id: number, [left = 0, top = 0]: number[]) {
    const { width, height } = await x.ask<Rectangle>("GetGeometry", id);
    const { monitors } = await readDesktop();
    const monitor = chooseMonitor(monitors, { x: left, y: top, width, height });
    // Without a background colour the window doesn't flash before its first paint.
    client.ChangeWindowAttributes(id, { overrideRedirect: 1, backgroundPixmap: 0 });
    if (held.delete(id)) client.ReparentWindow(id, root, left, top);
    if (monitor) {
      const { x: edge, y, width, height } = monitor;
      client.ConfigureWindow(id, { x: edge, y, width, height, stackMode: 0 });
    }
    if (!kiosks.has(id)) kiosks.set(id, (await x.ask<{ focus: number }>("GetInputFocus")).focus);
    client.MapWindow(id);
  }

  /** The window manager doesn't restore the focus after such a window. */
  async function uncoverMonitor(id: number, before: number) {
    kiosks.delete(id);
    const { focus } = await x.ask<{ focus: number }>("GetInputFocus");
    client.UnmapWindow(id);
    if (focus === id && !kiosks.has(before)) client.SetInputFocus(before, 2);
  }

  return {
    /** Starts holding back new windows of this process. */
    watchEngine: async (pid: number) => {
      enginePid = pid;
      x.watchRoot(maskOf("SubstructureNotify"));
      await followPresent();
    },

    followPresent,

    /** Waits for a held-back window to appear at this position. */
    findPlacedWindow: (left: number) =>
      new Promise<FoundWindow>((found) => {
        search = { left, found };
        for (const id of held) matchPlace(id).catch(() => {});
      }),

    showWindow: async (id: number, look: WindowLook) => {
      const states = await writeLook(id, look);
      if (look.kiosk) return coverMonitor(id, await findPlace(id, look.position));
      // Others were only hidden, and keep their place and size.
      const [left = 0, top = 0] = held.has(id) ? await findPlace(id, look.position) : [];
      if (held.delete(id)) client.ReparentWindow(id, root, left, top);
      client.MapWindow(id);
      // If the window was hidden just before, the window manager has removed its states since.
      for (const state of states) await x.tellManager(id, "_NET_WM_STATE", [add, state, 0, 2, 0]);
    },

    hideWindow: async (id: number) => {
      if (held.has(id)) return;
      const before = kiosks.get(id);
      if (before !== undefined) return uncoverMonitor(id, before);
      client.UnmapWindow(id);
      withdraw(id);
    },

    activateWindow: async (id: number) => {
      if (!kiosks.has(id) && (await hasManager())) {
        await x.tellManager(id, "_NET_ACTIVE_WINDOW", [2, 0, 0, 0, 0]);
        return;
      }
      client.RaiseWindow(id);
      client.SetInputFocus(id, 2);
    },

    /** Changes states of a visible window. */
    setWindowState: async (id: number, on: boolean, ...names: string[]) => {
      const [first = 0, second = 0] = await Promise.all(names.map(x.atom));
      await x.tellManager(id, "_NET_WM_STATE", [on ? add : remove, first, second, 2, 0]);
    },

    setWindowLimits: writeSizeLimits,

    /** Places a window directly above another one. */
    stackWindow: async (id: number, sibling: number) => {
      if (await hasManager()) await x.tellManager(id, "_NET_RESTACK_WINDOW", [2, sibling, 0, 0, 0]);
      else client.ConfigureWindow(id, { sibling, stackMode: 0 });
    },

    raiseWindow: (id: number) => client.RaiseWindow(id),

    lowerWindow: (id: number) => client.LowerWindow(id),

    minimizeWindow: (id: number) => x.tellManager(id, "WM_CHANGE_STATE", [iconic, 0, 0, 0, 0]),

    restoreWindow: async (id: number) => {
      client.MapWindow(id);
      if (await hasManager()) await x.tellManager(id, "_NET_ACTIVE_WINDOW", [2, 0, 0, 0, 0]);
    },

    /** Only resizes a window that is still held back; its position is set when it is shown. */
    placeWindow: (id: number, bounds: Partial<Rectangle>) => {
      const { x: left = 0, y: top = 0, width = 0, height = 0 } = bounds;
      const [pixelLeft, pixelTop, pixelWidth, pixelHeight] = scale(id, left, top, width, height);
      client.ConfigureWindow(id, {
        ...(bounds.x !== undefined && !held.has(id) && { x: pixelLeft }),
        ...(bounds.y !== undefined && !held.has(id) && { y: pixelTop }),
        ...(bounds.width !== undefined && { width: pixelWidth }),
        ...(bounds.height !== undefined && { height: pixelHeight }),
      });
    },

    centerWindow: async (id: number) => {
      if (held.has(id)) return;
      const [left = 0, top = 0] = await fitIntoMonitor(id);
      client.ConfigureWindow(id, { x: left, y: top });
    },
  };
}
