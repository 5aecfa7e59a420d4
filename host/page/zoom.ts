import { greeting } from "./connection";
import { host } from "./ipc-renderer";

/** Shows the page larger or smaller, as its window was told to. */
export function followZoom(): void {
  const zoom = (factor: number) => {
    document.documentElement.style.zoom = factor === 1 ? "" : String(factor);
  };
  if (greeting.zoom !== 1) zoom(greeting.zoom);
  host.on("zoom", (_, factor: number) => zoom(factor));
}
