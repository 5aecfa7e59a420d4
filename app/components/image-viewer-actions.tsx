import type { MouseEvent } from "react";
import { classes } from "@/utils/html-helper";
import Button from "./button";

type Handler = ((event: MouseEvent<HTMLElement>) => unknown) | undefined;

export interface ImageViewerTexts {
  zoomOutText?: string | undefined;
  zoomInText?: string | undefined;
  zoomResetText?: string | undefined;
  rotate90Text?: string | undefined;
  saveAsText?: string | undefined;
}

export interface ImageViewerActionsProps extends ImageViewerTexts {
  className?: string;
  /** Enables the zoom buttons. False for rotated pictures. */
  movable?: boolean;
  zoomOut?: Handler;
  zoomIn?: Handler;
  resetTransforms?: Handler;
  rotate90?: Handler;
  handleActionSaveAs?: Handler;
}

/** Buttons of the image viewer. Buttons without a handler are hidden. */
export default function ImageViewerActions({
  className,
  movable = true,
  ...props
}: ImageViewerActionsProps) {
  const buttons = [
    {
      icon: "magnify-minus-outline",
      hint: props.zoomOutText,
      onClick: props.zoomOut,
      disabled: !movable,
    },
    {
      icon: "magnify-plus-outline",
      hint: props.zoomInText,
      onClick: props.zoomIn,
      disabled: !movable,
    },
    { icon: "magnify-scan", hint: props.zoomResetText, onClick: props.resetTransforms },
    { icon: "format-rotate-90", hint: props.rotate90Text, onClick: props.rotate90 },
    {
      icon: "arrow-down-bold-circle-outline",
      hint: props.saveAsText,
      onClick: props.handleActionSaveAs,
    },
  ];
  return (
    <div role="toolbar" className={classes("image-viewer-actions", className)}>
      {buttons
        .filter(({ onClick }) => onClick)
        .map(({ icon, hint, ...button }) => (
          <Button
            key={icon}
            {...button}
            icon={icon}
            className="hint--bottom-right"
            data-hint={hint}
            aria-label={hint ?? icon}
          />
        ))}
    </div>
  );
}
