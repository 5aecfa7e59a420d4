/** Lets the user move and resize frameless windows. */
import { app } from "./app";
import { BrowserWindow } from "./browser-window";
import { hostCalls, type MessageEvent } from "./ipc-main";
import { x11 } from "./x11/client";
import type { DragPart } from "./x11/grips";

async function updateGrips(window: BrowserWindow): Promise<void> {
  if (window.hasFrame) return;
  const isFullScreen = window.isFullScreen();
  const id = await window.xWindow;
  await x11.call("setGrips", id, {
    canMove: !isFullScreen,
    canResize: window.isResizable() && !isFullScreen && !window.isMaximized(),
  });
}

const changes = ["show", "maximize", "unmaximize", "enter-full-screen", "leave-full-screen"];

app.on("browser-window-created", (_, window: BrowserWindow) => {
  const update = () => {
    updateGrips(window).catch((error) => console.error("A window without a frame:", error));
  };
  for (const change of changes) window.on(change, update);
});

hostCalls.on("host:drag-region", async ({ sender }: MessageEvent, parts: DragPart[]) => {
  const window = BrowserWindow.fromWebContents(sender);
  if (window && !window.hasFrame)
    await x11.call("setDragRegion", await window.xWindow, parts).catch(() => {});
});
