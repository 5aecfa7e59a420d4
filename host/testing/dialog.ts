/** The host's own dialogs, as people see and use them. */
import { type RunningApplication, waitUntil, whenPainted } from "./application";
import type { Pointer } from "./pointer";

/** Runs code in the page that was opened last. */
export const inLastPage = (running: RunningApplication, code: string) =>
  running.run(
    ({ webContents }, script) => webContents.getAllWebContents().at(-1)?.executeJavaScript(script),
    code,
  );

/** Waits until the latest dialog receives clicks and keys, and returns its bounds. */
export async function findDialog(running: RunningApplication, use: Pointer["use"]) {
  const bounds = await waitUntil("the dialog", async () => {
    const size = await inLastPage(running, "globalThis.page?.size");
    const place = use("getwindowfocus", "getwindowgeometry", "--shell");
    const [x = 0, y = 0, width = 0, height = 0] = ["X", "Y", "WIDTH", "HEIGHT"].map((name) =>
      Number(new RegExp(`^${name}=(-?\\d+)`, "m").exec(place)?.[1]),
    );
    return size?.width === width && size.height === height ? { x, y, width, height } : null;
  });
  await inLastPage(running, whenPainted);
  return bounds;
}
