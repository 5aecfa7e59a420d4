/** The `screen` module. Sizes and positions are in CSS pixels. */
import { EventEmitter } from "node:events";
import type * as Electron from "electron";
import type { Calls } from "./electron-types";
import { x11 } from "./x11/client";
import type { Area, Desktop } from "./x11/displays";

const scale = ({ x, y, width, height }: Area, factor: number): Area => ({
  x: Math.round(x / factor),
  y: Math.round(y / factor),
  width: Math.round(width / factor),
  height: Math.round(height / factor),
});

function describeDisplays({ monitors, scaleFactor }: Desktop): Electron.Display[] {
  return monitors.map((monitor) => {
    const bounds = scale(monitor, scaleFactor);
    const workArea = scale(monitor.workArea, scaleFactor);
    return {
      id: monitor.id,
      label: monitor.name,
      bounds,
      size: { width: bounds.width, height: bounds.height },
      workArea,
      workAreaSize: { width: workArea.width, height: workArea.height },
      nativeOrigin: { x: monitor.x, y: monitor.y },
      scaleFactor,
      rotation: 0,
      internal: /^(eDP|LVDS|DSI)/.test(monitor.name),
      detected: true,
      monochrome: false,
      colorDepth: 24,
      depthPerComponent: 8,
      colorSpace: "",
      displayFrequency: 0,
      maximumCursorSize: { width: 0, height: 0 },
      accelerometerSupport: "unknown",
      touchSupport: "unknown",
    };
  });
}

type DisplayEvent = "display-added" | "display-removed" | "display-metrics-changed";

/** Properties that can change while the display is connected. */
const describeMetrics = ({ bounds, workArea, scaleFactor }: Electron.Display): string =>
  JSON.stringify([bounds, workArea, scaleFactor]);

/** Distance from a point to an area; 0 inside it. */
function distance(point: Electron.Point, { x, y, width, height }: Area): number {
  const across = Math.max(x - point.x, 0, point.x - (x + width - 1));
  const down = Math.max(y - point.y, 0, point.y - (y + height - 1));
  return Math.hypot(across, down);
}

class Screen extends EventEmitter {
  /** Set once there is a listener. */
  #last: Electron.Display[] | null = null;

  getAllDisplays = (): Electron.Display[] => describeDisplays(x11.callSync("readDesktop"));

  getPrimaryDisplay = (): Electron.Display => {
    const [primary] = this.getAllDisplays();
    if (!primary) throw new Error("This desktop has no display.");
    return primary;
  };

  getCursorScreenPoint = (): Electron.Point => x11.callSync("readPointer");

  getDisplayNearestPoint = (point: Electron.Point): Electron.Display =>
    this.getAllDisplays().reduce((nearest, display) =>
      distance(point, display.bounds) < distance(point, nearest.bounds) ? display : nearest,
    );

  override on(name: DisplayEvent, listener: (...args: never[]) => void): this {
    if (!this.#last) {
      this.#last = this.getAllDisplays();
      x11.on("displays", (desktop) => this.#compare(describeDisplays(desktop)));
      x11.call("watchDisplays").catch((error) => console.error("The displays:", error));
    }
    return super.on(name, listener as (...args: unknown[]) => void);
  }

  #compare(displays: Electron.Display[]) {
    const before = new Map(this.#last?.map((display) => [display.id, display]));
    this.#last = displays;
    for (const display of displays) {
      const old = before.get(display.id);
      before.delete(display.id);
      if (!old) this.emit("display-added", {}, display);
      else if (describeMetrics(old) !== describeMetrics(display))
        this.emit("display-metrics-changed", {}, display, ["bounds", "workArea"]);
    }
    for (const display of before.values()) this.emit("display-removed", {}, display);
  }
}

export const screen = new Screen() satisfies Calls<
  Pick<
    Electron.Screen,
    | "getAllDisplays"
    | "getCursorScreenPoint"
    | "getDisplayNearestPoint"
    | "getPrimaryDisplay"
    | "off"
    | "on"
  >
>;
