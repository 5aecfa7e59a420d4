/** The `desktopCapturer` module: screens and windows that can be shared, with thumbnails. */
import type * as Electron from "electron";
import type { Calls } from "./electron-types";
import { hostCalls, type InvokeEvent } from "./ipc-main";
import { NativeImage } from "./native-image";
import { x11 } from "./x11/client";

const usualSize = { width: 150, height: 150 };

const toImage = (file: Uint8Array | null): NativeImage => new NativeImage(Buffer.from(file ?? []));

/** Returns none on Wayland, where the X server can't capture the screen. */
async function listScreens(limit: Electron.Size) {
  const { monitors } = await x11.call("readDesktop");
  if (await x11.call("isBehindWayland")) return [];
  const isWanted = limit.width > 0 && limit.height > 0;
  return Promise.all(
    monitors.map(async (monitor, index) => ({
      id: `screen:${monitor.id}:0`,
      name: monitors.length === 1 ? "Entire Screen" : `Screen ${index + 1}`,
      display_id: String(monitor.id),
      thumbnail: toImage(isWanted ? await x11.call("captureArea", monitor, limit) : null),
      appIcon: null,
    })),
  );
}

/** Sorted from top to bottom. */
async function listWindows(limit: Electron.Size, withIcons: boolean) {
  const windows = await x11.call("captureWindows", limit, withIcons);
  return windows.map(({ id, title, picture, icon }) => ({
    id: `window:${id}:0`,
    name: title,
    display_id: "",
    thumbnail: toImage(picture),
    appIcon: icon && toImage(icon),
  }));
}

export const desktopCapturer = {
  getSources: async (options: Electron.SourcesOptions) => {
    const { types, thumbnailSize = usualSize, fetchWindowIcons = false } = options;
    const lists = await Promise.all([
      types.includes("screen") ? listScreens(thumbnailSize) : [],
      types.includes("window") ? listWindows(thumbnailSize, fetchWindowIcons) : [],
    ]);
    return lists.flat();
  },
} satisfies Calls<Electron.DesktopCapturer>;

/** Pages read the frames of a capture source through these channels. */
hostCalls.handle("host:open-stream", async (_: InvokeEvent, sourceId: string) => {
  const [, kind, id] = /^(screen|window):(\d+):/.exec(sourceId) ?? [];
  if (kind === "window") return x11.call("openStream", Number(id));
  const { monitors } = await x11.call("readDesktop");
  const monitor = monitors.find((one) => kind === "screen" && one.id === Number(id));
  if (!monitor) throw new Error("There is no such screen or window.");
  return x11.call("openStream", monitor);
});
hostCalls.handle("host:read-frame", (_: InvokeEvent, id: number) => x11.call("readFrame", id));
hostCalls.handle("host:close-stream", (_: InvokeEvent, id: number) => x11.call("closeStream", id));
