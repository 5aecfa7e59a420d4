import type { Desktop } from "./displays";

/** Events that the worker sends to the main thread. */
export interface XNews {
  window: WindowNews;
  /** Name of the shortcut that was pressed. */
  shortcut: string;
  /** The displays after a change. */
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
