/** The app that lists the files of all chats. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { waitFor } from "./harness/application";
import { startClient, stopClients } from "./harness/client";

/** The chat with Robin, who answers by himself. */
const ROBIN = "1&5";

let server: DevServer;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress });
  ({ page } = await startClient(server));
});
afterAll(async () => {
  await stopClients();
  await server?.stop();
});

test("a file and its message can be found, and the list doesn't move when a file arrives", async () => {
  await page.evaluate(async () => {
    await $executeCommand("fetchChatsHistory");
    location.hash = "#/exts/app/files/type=doc";
  });
  const app = page.locator(".app-files");
  const rows = app.locator("[data-file]");
  const search = async (text: string) => {
    await app.getByRole("textbox").fill(text);
    await waitFor(`the files for "${text}"`, async () => {
      const names = await rows.locator(".title").allTextContents();
      return names.length > 0 && names.every((name) => name.toLowerCase().includes(text));
    });
  };
  await app.getByRole("tab", { name: "Documents", selected: true }).waitFor();
  await search(".pdf");
  await search("work-contract");

  await app.getByRole("textbox").fill("");
  await app.locator(".growing-list-load-more").click();
  const read = rows.nth(30);
  await read.scrollIntoViewIfNeeded();
  const place = await read.boundingBox();
  const gid = await read.getAttribute("data-file");
  server.actions.write("mia", ROBIN, "pdf");
  await app.getByRole("button", { name: "+1" }).waitFor();
  expect(await app.locator(`[data-file="${gid}"]`).boundingBox()).toEqual(place);

  await search("work-contract");
  await rows.first().getByRole("button", { name: "View in chat" }).click();
  await page.locator(".app-message-item", { hasText: "FRAMEWORK-CONTRACT.PDF" }).first().waitFor();
});
