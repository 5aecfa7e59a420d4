/** The page of a main window. */
import "@/style/index.css";
import { createRoot } from "react-dom/client";
import "@/core/ui/browser-window";
import onRuntimeReady, { runtimeStart } from "@/core/runtime";
import "@/core/im/im-server";
import "@/core/server";
import Index from "@/views/index";
import { initMainWindow } from "@/window-bridge";

/** Whoever logs in later than this sees the page move. */
const MOTION_DELAY = 2000;
/** A window that was never shown is hardly ever idle. */
const IDLE_LIMIT = 1000;

function finish(): void {
  document.getElementById("loading")?.remove();
  setTimeout(() => document.body.classList.remove("no-animation"), MOTION_DELAY);
  initMainWindow();
}

onRuntimeReady(() => {
  const holder = document.getElementById("app-container") ?? document.body;
  createRoot(holder).render(<Index />);
  requestIdleCallback(finish, { timeout: IDLE_LIMIT });
});

runtimeStart.catch(console.error);
