/*
 * Shows the window controls with a simulated controller, which keeps the maximised state in a
 * closure and notifies its listeners, while closing and minimising do nothing.
 */
import type { SampleSet } from "./samples";
import WindowControlsBar, { type WindowStateController } from "./window-controls-bar";

/** Creates a controller that only simulates maximising. */
function createController(showWindowControls: boolean): WindowStateController {
  const listeners = new Set<() => void>();
  let isMaximized = false;
  return {
    showWindowControls,
    closeWindow: () => undefined,
    minimizeWindow: () => undefined,
    isWindowMaximized: () => isMaximized,
    toggleWindowMaximized(maximize = !isMaximized) {
      // The state changes first, so listeners that call `isWindowMaximized` get the new value.
      // Without an argument the state is reversed.
      isMaximized = maximize;
      for (const listener of listeners) listener();
    },
    onWindowMaximizedChanged: (listener) => listeners.add(listener),
    offWindowMaximizedChanged: (listener) => listeners.delete(listener),
    handleTitlebarDblClick: () => undefined,
  };
}

const controller = createController(true);
/**
 * Layout containment makes this box the reference even for descendants with a fixed position.
 */
const frame = {
  position: "relative",
  height: "4rem",
  transform: "none",
  contain: "layout",
  background: "var(--surface-index)",
} as const;

export default {
  title: "Window controls",
  samples: {
    buttons: {
      title: "A window's own buttons and title",
      draw: () => (
        <div style={frame}>
          <WindowControlsBar controller={controller} title="消息记录" />
        </div>
      ),
    },
  },
} satisfies SampleSet;
