/** The displays as pages measure them: in pixels of a page, whatever the density. */
import type * as Electron from "electron";
import { x11 } from "./x11/client";
import type { Area, Desktop } from "./x11/displays";

const scale = ({ x, y, width, height }: Area, factor: number): Area => ({
  x: Math.round(x / factor),
  y: Math.round(y / factor),
  width: Math.round(width / factor),
  height: Math.round(height / factor),
});

export function describeDisplays({ monitors, scaleFactor }: Desktop): Electron.Display[] {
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

const getAllDisplays = (): Electron.Display[] => describeDisplays(x11.callSync("readDesktop"));

export const screen = {
  getAllDisplays,
  getPrimaryDisplay: (): Electron.Display => {
    const [primary] = getAllDisplays();
    if (!primary) throw new Error("This desktop has no display.");
    return primary;
  },
} satisfies Pick<Electron.Screen, "getAllDisplays" | "getPrimaryDisplay">;
