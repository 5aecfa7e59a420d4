import { memo, useState } from "react";
import WindowControlsBar from "@/components/window-controls-bar";
import { useLangName } from "@/core/lang/lang-context";
import platform from "@/platform";

/** Buttons for windows without a native frame. */
function WindowControls() {
  const [controller] = useState(() =>
    platform.isBrowser ? null : platform.call("ui.getWindowStateController"),
  );
  const langName = useLangName();
  return controller && <WindowControlsBar key={langName} controller={controller} />;
}

export default memo(WindowControls);
