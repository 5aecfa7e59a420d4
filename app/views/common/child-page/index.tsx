/**
 * Starts the page of a child window. The entry has the same name as the window's type and consists
 * of one call:
 *
 *     startChildPage(<Gallery />);
 *
 * The view renders a `ChildWindow` and uses the object that the main window provides
 * (`galleryAPI`). The main window opens it with `openChildWindow`. Language and theme are those of
 * the main window, and texts come from `useLang` as usual. Child pages must not import the stores,
 * the server session or the database, because that would start a second client.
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
import { setDebugLogLevel } from "@/utils/debug";
import { followOpener } from "./opener-look";

export { default as ChildWindow } from "./child-window";
export { followLink } from "./follow-link";
export { default as LoadFailure } from "./load-failure";
export { useText } from "./use-text";

export interface ChildPageOptions {
  /** Load the emoji data first, for pages that show text from messages. */
  emoji?: boolean;
  /** "dark" or "light". By default, the theme of the main window is used. */
  theme?: string;
}

/** Maximum wait in milliseconds, because a window in the background is rarely idle. */
const IDLE_LIMIT = 1000;

function ChildPage({ children }: { children: ReactNode }) {
  const langName = useLangName();
  const context = useMemo(() => ({ lang, langName }), [langName]);
  return <LangContext value={context}>{children}</LangContext>;
}

/**
 * Registers the page with the main window. When the page is closed, the main window ends its
 * subscriptions, which would keep it in memory. Messages are shown in the window that was used
 * last.
 */
function joinMainWindow(unmount: () => void): void {
  // A new window has the focus.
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
  // As much as the main window logs.
  setDebugLogLevel(window.opener?.LOG_LEVEL);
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
