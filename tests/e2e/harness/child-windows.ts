/** The windows that a main window has opened, for example to show a file. */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { type Application, waitFor } from "./application";

export const listWindows = (main: Page): Promise<string[]> =>
  main.evaluate(() =>
    (window.$getAllChildWindow?.() ?? []).map(
      ({ pageEnvironment }) => pageEnvironment?.WIN_NAME ?? "",
    ),
  );

/** Waits for the page of the only child window. */
export async function findWindow(application: Application, main: Page): Promise<Page> {
  const name = await waitFor("a window", async () => (await listWindows(main))[0]);
  return application.page(name);
}

export async function closeWindow(child: Page, main: Page): Promise<void> {
  await child.evaluate(() => void shellAPI.currentWindow.close());
  await expect.poll(() => listWindows(main)).toEqual([]);
}

/** Presses the preview button of a file in the open chat. */
export async function previewFile(main: Page, fileName: string): Promise<void> {
  const file = main.locator(".app-chat:not(.hidden) .app-file-list-item", { hasText: fileName });
  await file.getByRole("button", { name: "Preview" }).dispatchEvent("click");
}
