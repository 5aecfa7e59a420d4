/**
 * Entry of the main window: starts the services, renders the window and then loads everything else.
 */
import "@/style/index.css";
import { createRoot } from "react-dom/client";
import "@/components/context-menu";
import { ReplaceableViews } from "@/components/replaceable";
import { fillDialogs } from "@/core/dialogs";
import { lang } from "@/core/lang";
import onRuntimeReady, { startRuntime } from "@/core/runtime";
import { triggerUIReady } from "@/core/ui";
import "@/exts/runtime";
import { PERF_MARK } from "@/utils/perf";
import { initChatConferenceInviteCard } from "@/views/conference/chat-conference-invite-card";
import { mainDialogs } from "@/views/dialogs";
import "@/views/external";
import Index from "@/views/index";
import registerUICommands from "@/views/register-ui-commands";
import { initMainWindow } from "@/window-bridge";
import { showStartFailure } from "./start-failure";

/**
 * Delay in milliseconds before animations are enabled, so that the initial layout isn't animated.
 */
const MOTION_DELAY = 2000;
/** Maximum wait in milliseconds, because a window that was never shown is rarely idle. */
const IDLE_LIMIT = 1000;

function finish(): void {
  document.getElementById("loading")?.remove();
  setTimeout(() => document.body.classList.remove("no-animation"), MOTION_DELAY);
  registerUICommands(lang);
  initChatConferenceInviteCard();
  triggerUIReady();
  PERF_MARK("uiRenderFinish", "uiRenderStart", "uiFirstRenderTime");
  initMainWindow();
}

function start(): void {
  PERF_MARK("uiRenderStart", "uiResourceLoad", "resourceLoadTime");
  const holder = document.getElementById("app-container") ?? document.body;
  createRoot(holder).render(
    <ReplaceableViews>
      <Index />
    </ReplaceableViews>,
  );
  requestIdleCallback(finish, { timeout: IDLE_LIMIT });
}

PERF_MARK("uiResourceLoad");
fillDialogs(mainDialogs);
onRuntimeReady(start);
startRuntime().catch(showStartFailure);
