/** Connects the main process to the performance harness that started it. Only active with PERF. */
import type { BrowserWindow } from "electron";
import { remoteEvents } from "@/constants/remote-events";
import type { AppWindow } from "@/main/windows/app-window";
import { initPerf, PERF, PERF_MARK } from "@/utils/perf";

const wait = (time: number): Promise<void> => new Promise((resolve) => setTimeout(resolve, time));

/**
 * The keys are the state names that the harness can send. With "satisfies", they stay known as
 * literal types, which changeWindowState uses for its parameter.
 */
const windowStates = {
  minimize: (window) => window.minimize(),
  maximize: (window) => window.maximize(),
  unmaximize: (window) => window.unmaximize(),
  restore: (window) => window.restore(),
  hide: (window) => window.hide(),
  show: (window) => window.show(),
  focus: (window) => window.focus(),
} satisfies Record<string, (window: BrowserWindow) => void>;

/**
 * process.send exists only if the parent opened an IPC channel, otherwise the message is dropped.
 * A failed transfer is logged and doesn't disturb the application.
 */
export function sendToHarness(message: unknown): void {
  process.send?.(message, undefined, undefined, (error) => {
    if (error) console.error(">> ShellApp: cannot reach the performance harness", error);
  });
}

/**
 * Messages come from another process and can have any shape, so the type is checked before the
 * property is read.
 */
function isForPage(message: unknown): boolean {
  return (
    typeof message === "object" && message !== null && Reflect.get(message, "target") === "renderer"
  );
}

/** @param getWindow returns the main window that was used last */
export function connectHarness(getWindow: () => AppWindow | null): void {
  if (!PERF) return;
  // Looks the window up for each command, because the main window can change or close between two
  // commands.
  const getNativeWindow = (): BrowserWindow => {
    const window = getWindow()?.nativeWindow;
    if (!window) throw new Error("There is no main window.");
    return window;
  };

  initPerf("main", {
    send: sendToHarness,
    on: (listener) => process.on("message", listener),
    // A message for the page counts as handled even if there is no main window to receive it.
    messageHandler: (message) => {
      if (!isForPage(message)) return false;
      getWindow()?.sendToRenderer(remoteEvents.PERF_MESSAGE, message);
      return true;
    },
    cmdHandlers: {
      runScriptOnMainWindow: async (code: string, userGesture?: boolean) => {
        try {
          // The await keeps a rejected script inside the try block. After a failure, or without a
          // window, the command yields undefined.
          return await getNativeWindow().webContents.executeJavaScript(code, userGesture);
        } catch (error) {
          console.error(">> ShellApp: the harness's script failed", error);
        }
      },
      resizeWindow: async (width: number, height: number, animate = true, time = 2000) => {
        PERF_MARK("resizeBegin");
        getNativeWindow().setSize(width, height, animate);
        // setSize doesn't wait for the animation, so the end is marked after a fixed time. A size
        // of 800 by 600 is reported as "resizeWindow800x600".
        await wait(time);
        PERF_MARK("resizeEnd", "resizeBegin", `resizeWindow${width}x${height}`);
      },
      changeWindowState: async (state: keyof typeof windowStates, time = 3000) => {
        // The type isn't checked at run time. Without this test, a name such as "toString" would
        // be found on the prototype.
        if (!Object.hasOwn(windowStates, state)) throw new Error(`Unknown state "${state}".`);
        // For "hide", the marks are "hideWindowBegin" and "hideWindowEnd", and the span is
        // "hideWindow".
        PERF_MARK(`${state}WindowBegin`);
        windowStates[state](getNativeWindow());
        await wait(time);
        PERF_MARK(`${state}WindowEnd`, `${state}WindowBegin`, `${state}Window`);
      },
    },
  });
}
