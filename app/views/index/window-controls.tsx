import { memo, useState } from "react";
import WindowControlsBar from "@/components/window-controls-bar";
import platform from "@/platform";

/** The buttons of a window without a frame. */
function WindowControls() {
  const [controller] = useState(() =>
    platform.isBrowser ? null : platform.call("ui.getWindowStateController"),
  );
  return controller && <WindowControlsBar controller={controller} />;
}

export default memo(WindowControls);
