/** What the window around the page tells it. */
import { greeting } from "./connection";
import { host } from "./ipc-renderer";

function zoom(factor: number): void {
  document.documentElement.style.zoom = factor === 1 ? "" : String(factor);
}

export function followWindow(): void {
  if (greeting.zoom !== 1) zoom(greeting.zoom);
  host.on("zoom", (_, factor: number) => zoom(factor));
  host.on("set-title", (_, title: string) => {
    document.title = title;
  });
}
