/** Real mouse events for page tests: the browser decides which element they hit. */
import { cdp } from "vitest/browser";

interface Session {
  send(method: "Input.dispatchMouseEvent", params: object): Promise<unknown>;
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

/** Tests run in a frame that the browser may scale down. */
function onScreen({ x, y }: Point): Point {
  const frame = window.frameElement?.getBoundingClientRect();
  if (!frame) return { x, y };
  const scale = frame.width / window.innerWidth;
  return { x: frame.x + x * scale, y: frame.y + y * scale };
}

const send = (type: string, point: Point, params: object): Promise<unknown> =>
  (cdp() as unknown as Session).send("Input.dispatchMouseEvent", {
    type,
    ...onScreen(point),
    ...params,
  });

export const centreOf = (element: Element): Point => {
  const { x, y, width, height } = element.getBoundingClientRect();
  return { x: x + width / 2, y: y + height / 2 };
};

export const moveMouse = (point: Point, buttons = 0) =>
  send("mouseMoved", point, { button: buttons ? "left" : "none", buttons });

export const pressMouse = (point: Point) =>
  send("mousePressed", point, { button: "left", buttons: 1, clickCount: 1 });

export const releaseMouse = (point: Point) =>
  send("mouseReleased", point, { button: "left", buttons: 0, clickCount: 1 });

/** Sends both clicks at once, so that they count as a double click on a busy machine, too. */
export async function doubleClick(point: Point): Promise<void> {
  const timestamp = Date.now() / 1000;
  const clicks = [1, 2].flatMap((clickCount) => [
    send("mousePressed", point, { button: "left", buttons: 1, clickCount, timestamp }),
    send("mouseReleased", point, { button: "left", buttons: 0, clickCount, timestamp }),
  ]);
  await Promise.all(clicks);
}

/** @param time the event's timestamp */
export const turnWheel = (point: Point, deltaY: number, time = Date.now()) =>
  send("mouseWheel", point, { deltaX: 0, deltaY, timestamp: time / 1000 });

/** Drags with the left button, from point to point. */
export async function dragMouse(from: Point, ...way: readonly Point[]): Promise<void> {
  await moveMouse(from);
  await pressMouse(from);
  for (const point of way) await moveMouse(point, 1);
  await releaseMouse(way.at(-1) ?? from);
}
