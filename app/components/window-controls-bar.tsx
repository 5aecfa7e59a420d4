import { memo, useEffect, useState } from "react";
import { useLang } from "@/core/lang/lang-context";
import Button from "./button";

/** Platform services for controlling the page's own window. */
export interface WindowStateController {
  /** False if the system draws the buttons. */
  readonly showWindowControls: boolean;
  closeWindow(): unknown;
  toggleWindowMaximized(maximize?: boolean): unknown;
  minimizeWindow(): unknown;
  isWindowMaximized(): boolean;
  onWindowMaximizedChanged(listener: () => void): unknown;
  offWindowMaximizedChanged(listener: () => void): unknown;
  handleTitlebarDblClick(): unknown;
}

export interface WindowControlsBarProps {
  controller: WindowStateController;
  title?: string;
}

function useMaximized(controller: WindowStateController): boolean {
  const [isMaximized, setIsMaximized] = useState(() => controller.isWindowMaximized());
  useEffect(() => {
    const update = () => setIsMaximized(controller.isWindowMaximized());
    controller.onWindowMaximizedChanged(update);
    return () => {
      controller.offWindowMaximizedChanged(update);
    };
  }, [controller]);
  useEffect(() => {
    document.body.classList.toggle("maximized", isMaximized);
  }, [isMaximized]);
  return isMaximized;
}

/** Title bar of a frameless window, with its buttons. */
function WindowControlsBar({ controller, title = "" }: WindowControlsBarProps) {
  const [lang] = useLang();
  const isMaximized = useMaximized(controller);
  const titleView = title !== "" && <div className="app-titlebar-title">{title}</div>;
  if (!controller.showWindowControls) {
    return (
      // biome-ignore lint/a11y/noStaticElementInteractions: the system's own way to a window's size, for the pointer only
      <div
        className="user-app-dragable app-titlebar"
        onDoubleClick={() => controller.handleTitlebarDblClick()}
      >
        {titleView}
      </div>
    );
  }
  const buttons = [
    {
      id: "min-window-btn",
      icon: "mdi-window-minimize",
      hint: lang.string("menu.minimize"),
      onClick: () => controller.minimizeWindow(),
    },
    {
      id: "max-window-btn",
      icon: isMaximized ? "mdi-window-restore" : "mdi-window-maximize",
      hint: isMaximized ? lang.string("common.restore") : lang.string("webview.maximize"),
      onClick: () => controller.toggleWindowMaximized(),
    },
    {
      id: "cls-window-btn",
      icon: "mdi-window-close",
      hint: lang.string("common.close"),
      onClick: () => controller.closeWindow(),
    },
  ];
  return (
    <div className="app-titlebar">
      <div className="app-titlebar-drag-area user-app-dragable dock" />
      {titleView}
      <div className="nav app-nav-windows-control dock-right dock-top">
        {buttons.map(({ hint, ...button }) => (
          <Button
            key={button.id}
            {...button}
            type="a"
            btnClass=""
            aria-label={hint}
            // Keeps the focus in the page.
            onMouseDown={(event) => event.preventDefault()}
          />
        ))}
      </div>
    </div>
  );
}

export default memo(WindowControlsBar);
