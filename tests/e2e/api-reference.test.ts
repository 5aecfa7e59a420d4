/** The reference of the extension API describes what the running client offers, and can be searched. */
import { type DevServer, startDevServer } from "@dev-server/server";
import { ownAddress } from "@dev-server/testing/loopback";
import reference from "@root/build-in/api.json";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { startClient, stopClients } from "./harness/client";

let server: DevServer;
let page: Page;

beforeAll(async () => {
  server = await startDevServer({ host: ownAddress });
  ({ page } = await startClient(server, "tom"));
});
afterAll(async () => {
  await stopClients();
  await server?.stop();
});

test("all names that extensions can use are documented with their level", async () => {
  const levels = await page.evaluate(() =>
    Object.fromEntries(Object.values($apiMap).map(({ name, level }) => [name, level])),
  );
  const described = reference.list.map(({ module, name, level }) => ({
    name: `${module}.${name}`.replace("vext.", ""),
    level,
  }));
  /** Members of an entry, such as "platform.call", have its level. */
  const levelOf = (name: string): number | undefined =>
    name === "" ? undefined : (levels[name] ?? levelOf(name.split(".").slice(0, -1).join(".")));
  expect(described.filter(({ name, level }) => levelOf(name) !== level)).toEqual([]);

  const names = new Set(described.flatMap(({ name }) => [name, name.split(".", 1)[0]]));
  // Each component of the runtime has an entry with its version.
  const missing = Object.keys(levels).filter((name) => !names.has(name) && !/^env\./.test(name));
  expect(missing).toEqual([]);
});

test("the reference shows which functions the company allows", async () => {
  await page.evaluate(() => {
    location.hash = "#/exts/app/api";
  });
  const view = page.locator(".app-api");
  const entries = view.locator(".app-api-entries");
  await view.getByRole("textbox").fill("getMember");
  const row = entries.getByText("getMembers", { exact: true });
  await row.click();
  const detail = view.getByRole("article");
  await expect.poll(() => detail.innerText()).toContain("function getMembers(ids: number[])");
  // The company excludes the module for this user.
  expect(await detail.innerText()).toContain("isn’t allowed");

  await view.getByRole("combobox", { name: "Group by" }).selectOption("level");
  await view.getByRole("textbox").fill("");
  await view.locator(".app-api-places").getByText("L1", { exact: false }).click();
  await entries.getByText("user.getCurrentUser").click();
  await expect.poll(() => detail.innerText()).toContain("Returns the user who is logged in.");
  expect(await detail.innerText()).not.toContain("isn’t allowed");
});
