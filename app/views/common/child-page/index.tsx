/**
 * Starts the page of a child window. Its entry, named like the window's type, is one call:
 *
 *     startChildPage(<Gallery />);
 *
 * The view draws a `ChildWindow` and works on the object that its opener exposes (`galleryAPI`); the main
 * window opens it with `openChildWindow`. Language and theme are the main window's, texts come from
 * `useLang` as everywhere. Nothing in such a page may import the stores, the server session or the
 * database: it would start a second client.
 */
import "@/style/index.css";
import { type ReactNode, useMemo } from "react";
import { createRoot } from "react-dom/client";
import "@/components/context-menu";
import { loadEmoji } from "@/components/emoji";
import { showMessager } from "@/components/messager";
import { lang } from "@/core/lang";
import { LangContext, useLangName } from "@/core/lang/lang-context";
import { markPlatform } from "@/core/ui/browser-window";
import "@/platform";
import { followOpener } from "./opener-look";

export { default as ChildWindow } from "./child-window";
export { default as LoadFailure } from "./load-failure";
export { useText } from "./use-text";

export interface ChildPageOptions {
  /** Waits for the emoji data, for pages that show what people wrote. */
  emoji?: boolean;
  /** "dark" or "light" in place of the main window's theme. */
  theme?: string;
}

/** A window in the background is hardly ever idle. */
const IDLE_LIMIT = 1000;

function ChildPage({ children }: { children: ReactNode }) {
  const langName = useLangName();
  const context = useMemo(() => ({ lang, langName }), [langName]);
  return <LangContext value={context}>{children}</LangContext>;
}

/**
 * The main window ends the page's subscriptions to its stores, which would keep the closed page in
 * memory, and shows texts here while this is the window in use.
 */
function joinMainWindow(unmount: () => void): void {
  // A new window is in use.
  let focusTime = Date.now();
  shellAPI.onWindowFocus(() => {
    focusTime = Date.now();
  });
  window.addEventListener("pagehide", unmount);
  const opener: Window | null = window.opener;
  const getFocusTime = () => focusTime;
  opener?.$setChildPage?.(pageEnvironment.WIN_NAME ?? "", { unmount, getFocusTime, showMessager });
}

export async function startChildPage(
  view: ReactNode,
  { emoji = false, theme }: ChildPageOptions = {},
): Promise<void> {
  markPlatform();
  followOpener(theme);
  if (emoji) await loadEmoji().catch(console.error);
  const root = createRoot(document.getElementById("app-container") ?? document.body);
  joinMainWindow(() => root.unmount());
  root.render(<ChildPage>{view}</ChildPage>);
  requestIdleCallback(
    () => {
      document.getElementById("loading")?.remove();
      document.body.classList.remove("no-animation");
    },
    { timeout: IDLE_LIMIT },
  );
}
