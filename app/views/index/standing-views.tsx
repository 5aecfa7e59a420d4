import { type ReactNode, useEffect, useState } from "react";
import { replacementChanges } from "@/exts/replaced-views";
import { ReplacedAround } from "@/views/common/replaceable";
import { keepTyped } from "./kept-fields";

/** Time in which an editor takes over the text of an input method, in milliseconds. */
const TAKE_OVER = 100;

/** Calls back when views have to look for their replacements again, but not during a composition. */
function followReplacements(draw: () => void): () => void {
  let isComposing = false;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const drawWhenPossible = (): void => {
    clearTimeout(timer);
    if (isComposing) timer = setTimeout(drawWhenPossible, TAKE_OVER);
    else draw();
  };
  const begin = (): void => {
    isComposing = true;
  };
  const end = (): void => {
    setTimeout(() => {
      isComposing = false;
    }, TAKE_OVER);
  };
  document.addEventListener("compositionstart", begin);
  document.addEventListener("compositionend", end);
  const changes = replacementChanges.add(drawWhenPossible);
  return () => {
    clearTimeout(timer);
    document.removeEventListener("compositionstart", begin);
    document.removeEventListener("compositionend", end);
    changes.unsubscribe();
  };
}

/** Lets views that are already shown change over when a package replaces them, or no longer does. */
export default function StandingViews({ children }: { children: ReactNode }) {
  const [around, setAround] = useState<ReadonlySet<string>>(new Set());
  useEffect(() => followReplacements(() => keepTyped(() => setAround(new Set()))), []);
  return <ReplacedAround value={around}>{children}</ReplacedAround>;
}
