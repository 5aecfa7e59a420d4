import { type ReactNode, useEffect, useState } from "react";
import ErrorBoundary from "@/components/error-boundary";
import WindowControlsBar from "@/components/window-controls-bar";
import platform from "@/platform";
import { classes } from "@/utils/html-helper";
import "./child-window.css";

export interface ChildWindowProps {
  /** Title of the window in the taskbar. */
  title: string;
  /** Text in the title bar. Without it, the content starts at the top and has its own header. */
  heading?: string;
  children: ReactNode;
}

/** Layout of a child window: title bar and content. */
export default function ChildWindow({ title, heading, children }: ChildWindowProps) {
  const [controller] = useState(() => platform.call("ui.getWindowStateController"));
  useEffect(() => {
    document.title = title;
  }, [title]);
  return (
    <>
      <main className={classes("affix", { "app-below-titlebar": heading !== undefined })}>
        <ErrorBoundary>{children}</ErrorBoundary>
      </main>
      {/* The last of overlapping parts decides whether a press moves the window. */}
      <WindowControlsBar controller={controller} title={heading} />
    </>
  );
}
