import { type ImgHTMLAttributes, type ReactNode, type SyntheticEvent, useState } from "react";
import { usePicture } from "./guarded-picture";

export interface ImageProps extends Omit<ImgHTMLAttributes<HTMLImageElement>, "children"> {
  /** Shown if the picture can't be loaded. */
  children?: ReactNode;
}

export default function Image({ src, alt, children, onError, ...rest }: ImageProps) {
  const [failed, setFailed] = useState(false);
  const picture = usePicture(src);
  if (failed) return children;
  const handleError = (event: SyntheticEvent<HTMLImageElement>) => {
    console.warn(`Cannot load image ${src}`, event.nativeEvent);
    setFailed(true);
    onError?.(event);
  };
  return <img {...rest} ref={picture} alt={alt} onError={handleError} />;
}
