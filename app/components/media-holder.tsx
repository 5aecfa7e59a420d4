import { type CSSProperties, type HTMLAttributes, memo } from "react";
import { classes } from "@/utils/html-helper";
import { fitMediaBox, type MediaBoxProps, mediaSpacerHeight } from "./media-box";
import MediaView, { type MediaViewProps } from "./media-view";

export interface MediaHolderProps
  extends Omit<MediaViewProps, "maxWidth">,
    Partial<MediaBoxProps>,
    Omit<HTMLAttributes<HTMLDivElement>, "className"> {}

/** A box for a picture, video or sound. It has its final size before the media is loaded. */
function MediaHolder({
  source,
  sourceType,
  mediaType = "image",
  status,
  width,
  height,
  thumbnailWidth,
  thumbnailHeight,
  maxWidth = 2000,
  maxHeight = 360,
  controls,
  thumbnail,
  hint,
  progress,
  loadingText,
  brokenMessage,
  onRequestReload,
  className,
  style,
  children,
  ...rest
}: MediaHolderProps) {
  const size = { width, height, thumbnailWidth, thumbnailHeight, maxWidth, maxHeight };
  const box = fitMediaBox(size);
  const spacerHeight = mediaSpacerHeight(size);
  const outerStyle: CSSProperties = { ...box, ...style, height: "100%" };
  return (
    <div {...rest} className={classes("media-holder", className)} style={outerStyle}>
      <div className={classes("media-frame", { "has-size": spacerHeight !== null })}>
        {spacerHeight !== null && (
          <div className="media-spacer" style={{ paddingTop: spacerHeight }} />
        )}
        <MediaView
          source={source}
          sourceType={sourceType}
          mediaType={mediaType}
          status={status}
          controls={controls}
          thumbnail={thumbnail}
          hint={hint}
          progress={progress}
          loadingText={loadingText}
          brokenMessage={brokenMessage}
          onRequestReload={onRequestReload}
          maxWidth={box.maxWidth}
        />
      </div>
      {children}
    </div>
  );
}

export default memo(MediaHolder);
