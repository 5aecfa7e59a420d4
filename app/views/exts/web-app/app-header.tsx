import { useContext, useEffect } from "react";
import Avatar from "@/components/avatar";
import type { OpenedApp } from "@/exts/opened-app";
import { classes } from "@/utils/html-helper";
import { readableColor } from "@/views/exts/readable-color";
import { NavbarActiveIDContext } from "@/views/main/navbar-context";

const ICON_SIZE = 24;
const BUTTON_COLOR = "--window-control-btn-color";

const textOf = (value: unknown): string | undefined =>
  typeof value === "string" && value ? value : undefined;

/** Gives the window's buttons a colour while they lie on the header of this app. */
function useButtonColor(app: string, color: string | undefined): void {
  const { finalNavbarActiveID: id } = useContext(NavbarActiveIDContext);
  const isCurrent = id === app || id.startsWith(`${app}/`);
  useEffect(() => {
    if (!isCurrent || !color) return undefined;
    const { style } = document.body;
    style.setProperty(BUTTON_COLOR, color);
    return () => {
      style.removeProperty(BUTTON_COLOR);
    };
  }, [isCurrent, color]);
}

export interface AppHeaderProps {
  opened: OpenedApp;
  /** The title of the page. */
  title: string;
}

/** Title of a web app, in colours that the app chooses. */
export default function AppHeader({ opened, title }: AppHeaderProps) {
  const { app } = opened;
  const { icon, iconColor, windowControlBtnColor, ...style } = app.appHeaderStyle ?? {};
  useButtonColor(app.name, textOf(windowControlBtnColor) ?? textOf(style.color));
  const color = textOf(iconColor) ?? (app.appAccentColor && readableColor(app.appAccentColor));
  return (
    // Pinned apps have no tab strip, which moves the window otherwise.
    <header className={classes("web-app-header", { "user-app-dragable": app.pinnedOnMenu })}>
      <div style={style}>
        <Avatar
          auto={textOf(icon) ?? app.appIcon}
          size={ICON_SIZE}
          {...(color && { foreColor: color })}
        />
        <span className="text">{title || opened.displayName}</span>
      </div>
    </header>
  );
}
