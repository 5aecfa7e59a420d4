import { type ReactNode, useLayoutEffect, useRef } from "react";
import { scrollIntoView } from "@/utils/html-helper";
import { boundsOf } from "@/utils/page-zoom";

/** Changes the height of an element without moving what is above it. */
export function changeHeight(element: HTMLElement, change: () => void): void {
  const list = element.closest(".scroll-list, .scroll-list-classic-container");
  const before = boundsOf(element);
  change();
  const top = list ? boundsOf(list).top : 0;
  // Above the view, the list itself keeps what the user reads.
  if (!list || before.bottom <= top) return;
  if (!list.matches(".scroll-list")) {
    // Native scrolling keeps the place. The list must know it in this frame, or it restores its own.
    list.dispatchEvent(new Event("scroll"));
  } else if (boundsOf(element).top !== before.top) {
    scrollIntoView(element, { block: "start", ifNeed: false, offset: before.top - top });
  }
}

const setHeight = (element: HTMLElement, height: number): void =>
  changeHeight(element, () => {
    element.style.height = `${height}px`;
  });

/**
 * Appears in view, and is as high as its content, which can grow at any time. Lists of messages keep their
 * distance from the newest one, so the messages above would move.
 */
export default function SteadyBox({ children }: { children: ReactNode }) {
  const box = useRef<HTMLDivElement>(null);
  const content = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const [outer, inner] = [box.current, content.current];
    if (!outer || !inner) return undefined;
    let frame = 0;
    const fit = (): void => setHeight(outer, inner.offsetHeight);
    // Observers of the list must see the new height in the same frame.
    const sizes = new ResizeObserver(() => {
      cancelAnimationFrame(frame);
      frame = requestAnimationFrame(fit);
    });
    sizes.observe(inner);
    fit();
    scrollIntoView(outer);
    return () => {
      cancelAnimationFrame(frame);
      sizes.disconnect();
      setHeight(outer, 0);
    };
  }, []);
  return (
    <div ref={box} style={{ height: 0, overflow: "clip" }}>
      <div ref={content}>{children}</div>
    </div>
  );
}
