import { type ReactNode, useLayoutEffect, useRef, useState } from "react";
import Button from "@/components/button";
import { classes } from "@/utils/html-helper";
import useLang from "@/views/common/use-lang";

/** List that is truncated to one line, with a button to expand it. */
export default function FoldedLine({ children }: { children: ReactNode }) {
  const [lang] = useLang();
  const line = useRef<HTMLSpanElement>(null);
  const [isCut, setCut] = useState(false);
  const [isOpen, setOpen] = useState(false);
  useLayoutEffect(() => {
    const element = line.current;
    if (!element || isOpen) return undefined;
    const measure = () => setCut(element.scrollWidth > element.clientWidth);
    const size = new ResizeObserver(measure);
    size.observe(element);
    // Measure again when the names of members are loaded.
    const text = new MutationObserver(measure);
    text.observe(element, { characterData: true, childList: true, subtree: true });
    return () => {
      size.disconnect();
      text.disconnect();
    };
  }, [isOpen]);
  return (
    <span className="app-folded-line">
      <span ref={line} className={classes({ "x-text-ellipsis": !isOpen })}>
        {children}
      </span>
      {isCut && (
        <Button
          className="btn-icon small"
          icon={isOpen ? "chevron-up" : "chevron-down"}
          aria-expanded={isOpen}
          aria-label={lang.string(isOpen ? "common.collapse" : "common.expand")}
          onClick={() => setOpen(!isOpen)}
        />
      )}
    </span>
  );
}
