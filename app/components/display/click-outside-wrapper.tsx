import { type HTMLAttributes, useEffect, useRef } from "react";

export interface ClickOutsideWrapperProps extends HTMLAttributes<HTMLDivElement> {
  onClickOutside?: (event: MouseEvent, element: HTMLDivElement) => void;
}

const LEFT_BUTTON = 0;

/** Reports left clicks outside its content. */
export default function ClickOutsideWrapper({ onClickOutside, ...rest }: ClickOutsideWrapperProps) {
  const wrapper = useRef<HTMLDivElement>(null);
  useEffect(() => {
    const handlePress = (event: MouseEvent) => {
      const element = wrapper.current;
      if (event.button !== LEFT_BUTTON || !element || element.contains(event.target as Node))
        return;
      onClickOutside?.(event, element);
    };
    document.addEventListener("mousedown", handlePress, true);
    return () => document.removeEventListener("mousedown", handlePress, true);
  }, [onClickOutside]);
  return <div {...rest} ref={wrapper} />;
}
