/**
 * Moves and resizes frameless windows. Invisible windows cover the edges and the drag region and
 * catch the mouse button; then the window manager continues, or this module if there is none.
 */
import type { XEvent } from "x11";
import type { XConnection } from "./connection";
import type { Area } from "./displays";

/** Adds a draggable area, or excludes one from the areas before it. */
export interface DragPart extends Area {
  isDraggable: boolean;
}

export interface GripOptions {
  canMove: boolean;
  canResize: boolean;
}

interface Shape {
  Op: { Set: number; Union: number; Subtract: number };
  Kind: { Input: number };
  Rectangles(
    operation: number,
    kind: number,
    window: number,
    x: number,
    y: number,
    rectangles: [number, number, number, number][],
  ): void;
}

interface Grips {
  window: number;
  bar: number;
  edges: number[];
}

/** A mouse button pressed on a grip. */
interface Hold {
  grips: Grips;
  /** Index of the edge; null for the drag region. */
  edge: number | null;
  x: number;
  y: number;
  /** The window's initial bounds; null if a window manager moves it. */
  area: Area | null;
  minimum: [number, number];
  isReady: boolean;
}

const thickness = 4;
const corner = 10;
const inputOnly = 2;
const anyModifier = 0x8000;
const toggle = 2;
const doubleClickTime = 400;
/**
 * Directions in the order of _NET_WM_MOVERESIZE, clockwise from the top left, and their cursors.
 */
const directions = [
  [-1, -1],
  [0, -1],
  [1, -1],
  [1, 0],
  [1, 1],
  [0, 1],
  [-1, 1],
  [-1, 0],
] as const;
const pointers = [134, 138, 136, 96, 14, 16, 12, 70];
const moveDirection = 8;

/** Calculates the bounds of a window that is being moved or resized. */
function followPointer(
  area: Area,
  edge: number | null,
  moved: { x: number; y: number },
  [minWidth, minHeight]: [number, number],
): Area {
  if (edge === null) return { ...area, x: area.x + moved.x, y: area.y + moved.y };
  const [acrossX, acrossY] = directions[edge] ?? [0, 0];
  const width = Math.max(minWidth, 1, area.width + acrossX * moved.x);
  const height = Math.max(minHeight, 1, area.height + acrossY * moved.y);
  return {
    x: acrossX < 0 ? area.x + area.width - width : area.x,
    y: acrossY < 0 ? area.y + area.height - height : area.y,
    width,
    height,
  };
}

function placeEdges(width: number, height: number): [number, number, number, number][] {
  const [right, bottom] = [width - thickness, height - thickness];
  const [long, high] = [width - 2 * corner, height - 2 * corner];
  return [
    [0, 0, corner, corner],
    [corner, 0, long, thickness],
    [width - corner, 0, corner, corner],
    [right, corner, thickness, high],
    [width - corner, height - corner, corner, corner],
    [corner, bottom, long, thickness],
    [0, height - corner, corner, corner],
    [0, corner, thickness, high],
  ];
}

export function createGripOperations(x: XConnection) {
  const { client, root } = x;
  const mask = client.eventMask;
  const held = (mask.ButtonRelease ?? 0) | (mask.PointerMotion ?? 0);
  const shape = x.extension<Shape>("shape");
  const all = new Map<number, Grips>();
  let hold: Hold | null = null;
  let lastClick = 0;
  let cursors: number[] | null = null;

  function createCursors(): number[] {
    const font = client.AllocID();
    client.OpenFont(font, "cursor");
    const [black, white] = [0, 65535].map((value) => ({ R: value, G: value, B: value }));
    return pointers.map((glyph) => {
      const cursor = client.AllocID();
      client.CreateGlyphCursor(cursor, font, font, glyph, glyph + 1, black, white);
      return cursor;
    });
  }

  /** Only grabs the left mouse button, so that the page still receives wheel and right clicks. */
  function createGrip(window: number, values: object): number {
    const id = client.AllocID();
    client.CreateWindow(id, window, 0, 0, 1, 1, 0, 0, inputOnly, 0, values);
    client.GrabButton(id, 0, held, 1, 1, 0, 0, 1, anyModifier);
    return id;
  }

  async function create(window: number): Promise<Grips> {
    cursors ??= createCursors();
    const bar = createGrip(window, {});
    const grips = { window, bar, edges: cursors.map((cursor) => createGrip(window, { cursor })) };
    all.set(window, grips);
    const { Rectangles, Op, Kind } = await shape;
    Rectangles(Op.Set, Kind.Input, bar, 0, 0, []);
    const { width, height } = await x.ask<Area>("GetGeometry", window);
    layOut(grips, width, height);
    return grips;
  }

  function layOut({ bar, edges }: Grips, width: number, height: number) {
    client.MoveResizeWindow(bar, 0, 0, width, height);
    client.RaiseWindow(bar);
    placeEdges(Math.max(width, 3 * corner), Math.max(height, 3 * corner)).forEach(
      (place, index) => {
        const edge = edges[index] ?? 0;
        client.MoveResizeWindow(edge, ...place);
        client.RaiseWindow(edge);
      },
    );
  }

  function findGrips(id: number): Pick<Hold, "grips" | "edge"> | null {
    for (const grips of all.values()) {
      const edge = grips.edges.indexOf(id);
      if (edge >= 0 || grips.bar === id) return { grips, edge: edge < 0 ? null : edge };
    }
    return null;
  }

  async function take({ wid, rootx, rooty, time }: XEvent) {
    const found = findGrips(wid);
    if (!found) return;
    const { window } = found.grips;
    if (found.edge === null && time - lastClick < doubleClickTime) {
      lastClick = 0;
      hold = null;
      const names = ["_NET_WM_STATE_MAXIMIZED_VERT", "_NET_WM_STATE_MAXIMIZED_HORZ"];
      const [vertical = 0, horizontal = 0] = await Promise.all(names.map(x.atom));
      await x.tellManager(window, "_NET_WM_STATE", [toggle, vertical, horizontal, 1, 0]);
      return;
    }
    lastClick = time;
    const taken: Hold = {
      ...found,
      x: rootx,
      y: rooty,
      area: null,
      minimum: [0, 0],
      isReady: false,
    };
    hold = taken;
    const [manager, hints, geometry] = await Promise.all([
      x.readNumbers(root, "_NET_SUPPORTING_WM_CHECK"),
      x.readNumbers(window, "WM_NORMAL_HINTS"),
      x.ask<{ xPos: number; yPos: number; width: number; height: number }>("GetGeometry", window),
    ]);
    const { xPos, yPos, width, height } = geometry;
    if (manager.length === 0) taken.area = { x: xPos, y: yPos, width, height };
    taken.minimum = [hints[5] ?? 0, hints[6] ?? 0];
    taken.isReady = true;
  }

  function drag(
    { rootx, rooty, time }: XEvent,
    { grips, edge, x: startX, y: startY, ...at }: Hold,
  ) {
    const moved = { x: rootx - startX, y: rooty - startY };
    // Ignores tiny movements. Otherwise the second click of a double click could get lost.
    if (!at.isReady || Math.hypot(moved.x, moved.y) < 3) return;
    lastClick = 0;
    if (at.area) {
      const { x: left, y: top, width, height } = followPointer(at.area, edge, moved, at.minimum);
      client.MoveResizeWindow(grips.window, left, top, width, height);
      return;
    }
    hold = null;
    client.UngrabPointer(time);
    const direction = edge ?? moveDirection;
    x.tellManager(grips.window, "_NET_WM_MOVERESIZE", [startX, startY, direction, 1, 1]);
  }

  x.onEvent((event) => {
    switch (event.name) {
      case "ButtonPress":
        // The window may have closed in the meantime.
        if (event.keycode === 1) take(event).catch(() => {});
        break;
      case "MotionNotify":
        if (hold) drag(event, hold);
        break;
      case "ButtonRelease":
        hold = null;
        break;
      case "ConfigureNotify": {
        const grips = all.get(event.wid1);
        if (grips) layOut(grips, event.width, event.height);
        break;
      }
      case "DestroyNotify":
        all.delete(event.wid);
        break;
    }
  });

  return {
    /** Enables or disables moving and resizing. */
    setGrips: async (window: number, { canMove, canResize }: GripOptions): Promise<void> => {
      const { bar, edges } = all.get(window) ?? (await create(window));
      const show = (id: number, isShown: boolean) =>
        isShown ? client.MapWindow(id) : client.UnmapWindow(id);
      show(bar, canMove);
      for (const edge of edges) show(edge, canResize);
    },

    setDragRegion: async (window: number, parts: DragPart[]): Promise<void> => {
      const { bar } = all.get(window) ?? (await create(window));
      const { Rectangles, Op, Kind } = await shape;
      Rectangles(Op.Set, Kind.Input, bar, 0, 0, []);
      for (const { isDraggable, x: left, y: top, width, height } of parts) {
        const operation = isDraggable ? Op.Union : Op.Subtract;
        Rectangles(operation, Kind.Input, bar, 0, 0, [[left, top, width, height]]);
      }
    },
  };
}
