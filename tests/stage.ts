/** Renders the views of a test into the page, and removes them after the test. */
import type { ReactNode } from "react";
import { flushSync } from "react-dom";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach } from "vitest";

export let stage: HTMLElement;
let root: Root;

beforeEach(() => {
  stage = document.createElement("div");
  stage.style.cssText = "position: relative; width: 400px; height: 300px";
  document.body.prepend(stage);
  root = createRoot(stage);
});
afterEach(() => {
  root.unmount();
  stage.remove();
});

export const draw = (view: ReactNode): void => flushSync(() => root.render(view));
