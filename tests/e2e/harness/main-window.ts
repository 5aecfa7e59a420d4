/** The main window, from the login form to the chats. */
import type { DevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { type Application, waitFor } from "./application";

declare global {
  var $server: typeof import("@/core/server").default;
  var $profile: typeof import("@/core/profile").default;
}

/** Waits until the login form can be used, and returns the page. */
export async function openMainWindow(application: Application, name?: string): Promise<Page> {
  const page = await application.page(name);
  const isStarted = () => "$server" in globalThis && !document.getElementById("loading");
  await page.waitForFunction(isStarted, null, { polling: 50 });
  return page;
}

export async function openSecondWindow(application: Application): Promise<Page> {
  // Soon after the start, a second launch counts as a double click.
  await waitFor("the question", async () => {
    await application.launchAgain();
    return application.log().includes("confirm create main window");
  });
  await application.answer("OK");
  const name = await waitFor(
    "the second window",
    () => /create main window "(main-(?!1")\d+)"/.exec(application.log())?.[1],
  );
  return openMainWindow(application, name);
}

export async function logInAs(
  page: Page,
  { address }: Pick<DevServer, "address">,
  account = "mia",
): Promise<void> {
  const user = { server: address, account, authKey: "tavrix" };
  await page.evaluate(async (info) => {
    // The configured limit can be short, for answers that a test drops.
    await $server.login(info, "normal", 120_000);
  }, user);
}

/** Presses Tab until an element has the keyboard. */
export async function tabTo(page: Page, selector: string): Promise<void> {
  for (let stops = 0; stops < 40; stops++) {
    await page.keyboard.press("Tab");
    if (await page.evaluate((wanted) => document.activeElement?.matches(wanted), selector)) return;
  }
  throw new Error(`No way by keyboard to ${selector}.`);
}

/** Opens a chat and focuses its send box. */
export async function openChat(
  page: Page,
  gid: string,
  menu: "recents" | "groups" = "recents",
): Promise<void> {
  const view = page.locator(`[id="chat-view-${gid.replace("&", "_")}"]:not(.hidden)`);
  // After a login the window opens another chat by itself.
  await waitFor(`the chat "${gid}"`, async () => {
    await page.evaluate((path) => {
      location.hash = path;
    }, `#/chats/${menu}/${gid}`);
    return view.isVisible();
  });
  await view.locator(".app-chat-sendbox-editor").focus();
}

/** Drops files from the desktop on the open chat. */
export async function dropFiles(page: Page, ...files: string[]): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const drag = (type: "dragEnter" | "dragOver" | "drop") =>
    session.send("Input.dispatchDragEvent", {
      type,
      x: 600,
      y: 300,
      data: { items: [], files, dragOperationsMask: 1 },
    });
  await drag("dragEnter");
  const area = page.locator(".app-chats-dnd-container.hover");
  // The first event over the area is only "dragenter". The area disappears if no "dragover" follows.
  await waitFor("the area for dropped files", async () => {
    const isEntered = await area.isVisible();
    await drag("dragOver");
    return isEntered && area.isVisible();
  });
  await drag("drop");
  await session.detach();
}
