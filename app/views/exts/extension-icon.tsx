import type { CSSProperties } from "react";
import Avatar from "@/components/avatar";
import type { Extension } from "@/exts/base-extension";
import { classes } from "@/utils/html-helper";
import "./extension-parts.css";

/** Used for extensions without a color, or with an invalid one. */
const NO_COLOR = "var(--text-muted)";

/** Sets the variable `--kind`, from which stylesheets mix colors that are readable in all themes. */
export const colorStyle = (color = ""): CSSProperties =>
  ({ "--kind": CSS.supports("color", color) ? color : NO_COLOR }) as CSSProperties;

interface ExtensionIconProps {
  extension: Extension;
  /** In pixels. */
  size: number;
}

export default function ExtensionIcon({ extension, size }: ExtensionIconProps) {
  return (
    <Avatar
      className={classes("app-extension-icon file-icon", { grayscale: !extension.available })}
      style={colorStyle(extension.accentColor)}
      size={size}
      iconSize={size * 0.6}
      auto={extension.icon}
      aria-hidden
    />
  );
}
