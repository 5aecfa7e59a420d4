/// <reference types="vite/client" />
import board from "./board.html?raw";
import canteen from "./canteen.html?raw";
import handbook from "./handbook.html?raw";

/** Static pages of apps by their path. */
export const APP_PAGES = {
  "board.html": board,
  "canteen.html": canteen,
  "handbook.html": handbook,
} as const;
