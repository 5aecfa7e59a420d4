import { type ReactNode, useEffect, useState } from "react";
import ErrorBoundary from "@/components/error-boundary";
import WindowControlsBar from "@/components/window-controls-bar";
import platform from "@/platform";
import { classes } from "@/utils/html-helper";
import "./child-window.css";

export interface ChildWindowProps {
  /** The window's own title, as the taskbar shows it. */
  title: string;
  /** Shown in the title bar. Without it, the content begins at the top, with a header of its own. */
  heading?: string;
  children: ReactNode;
}

/** The whole of a child window: its title bar and, below it, the content. */
export default function ChildWindow({ title, heading, children }: ChildWindowProps) {
  const [controller] = useState(() => platform.call("ui.getWindowStateController"));
  useEffect(() => {
    document.title = title;
  }, [title]);
  return (
    <>
      <WindowControlsBar controller={controller} title={heading} />
      <main className={classes("affix", { "app-below-titlebar": heading !== undefined })}>
        <ErrorBoundary>{children}</ErrorBoundary>
      </main>
    </>
  );
}
