import { type RefObject, useLayoutEffect, useState } from "react";
import { flushSync } from "react-dom";
import Button from "@/components/button";
import { classes, scrollIntoView } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";
import { changeHeight } from "./steady-box";

interface RestButtonProps {
  content: RefObject<HTMLElement | null>;
  /** Whether the message is known to be too high, which saves laying it out as a whole. */
  isHigh: boolean;
}

/**
 * Appears below a message that is higher than its stylesheet allows, and shows the rest. The
 * stylesheet recognises it, so that the message isn't rendered again.
 */
export default function RestButton({ content, isHigh }: RestButtonProps) {
  const [lang] = useLang();
  const [isCut, setCut] = useState(isHigh);
  const [isExpanded, setExpanded] = useState(false);
  useLayoutEffect(() => {
    const element = content.current;
    if (!element || isCut) return undefined;
    // Only observed, because measuring would lay out messages that are out of view.
    const sizes = new ResizeObserver(() => {
      // Both heights are rounded. Rendered immediately, so that the whole height is never visible.
      if (element.scrollHeight > element.clientHeight + 1) flushSync(() => setCut(true));
    });
    sizes.observe(element);
    return () => sizes.disconnect();
  }, [content, isCut]);
  if (!isCut) return null;
  const toggle = (): void => {
    const element = content.current;
    if (!element) return;
    if (isExpanded) {
      flushSync(() => setExpanded(false));
      scrollIntoView(element.nextElementSibling);
    } else {
      changeHeight(element, () => flushSync(() => setExpanded(true)));
    }
  };
  return (
    <Button
      className={classes("plain small app-message-rest", { "is-expanded": isExpanded })}
      icon={isExpanded ? "chevron-double-up" : "chevron-double-down"}
      label={lang.string(
        isExpanded ? "chat.message.clickToCollapse" : "chat.message.clickToExpand",
      )}
      onClick={toggle}
    />
  );
}
