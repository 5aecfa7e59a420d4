import type { Desktop } from "./displays";

/** What the worker reports without being asked. A service adds its own news by a line in `XNews`. */
export interface XNews {
  window: WindowNews;
  /** The name under which a shortcut was registered that has just been pressed. */
  shortcut: string;
  /** The displays as they are after a change. */
  displays: Desktop;
}

export type Tell = <Name extends keyof XNews>(name: Name, news: XNews[Name]) => void;

export interface WindowNews {
  id: number;
  focused?: boolean;
  states?: WindowStates;
  bounds?: Rectangle;
}

export interface Rectangle {
  x: number;
  y: number;
  width: number;
  height: number;
}

export interface WindowStates {
  minimized: boolean;
  maximized: boolean;
  fullScreen: boolean;
}
