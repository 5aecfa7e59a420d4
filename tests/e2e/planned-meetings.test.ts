/** The page of meetings: planning, editing, sharing, joining and cancelling them. */
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Application } from "./harness/application";
import { findWindow } from "./harness/child-windows";
import { startClient, stopClients } from "./harness/client";
import { openChat } from "./harness/main-window";

const TOM = "1&2";

let server: DevServer;
let application: Application;
let mia: Page;

beforeAll(async () => {
  server = await startDevServer({ port: 0 });
  ({ application, page: mia } = await startClient(server));
  await mia.locator(".nav-item[data-id=conference]").click();
});
afterAll(async () => {
  await stopClients();
  await server?.stop();
});

const button = (name: string) => mia.getByRole("button", { name, exact: true });
const dialog = () => mia.getByRole("dialog").last();
const confirm = () => dialog().getByRole("button", { name: "OK", exact: true }).click();
const noDialog = () => expect.poll(() => mia.getByRole("dialog").count()).toBe(0);
const closeToast = (text: string) =>
  mia.getByRole("alert").filter({ hasText: text }).getByRole("button", { name: "Close" }).click();
const card = (topic: string) => mia.locator("article", { hasText: topic });

/** The names of a card's menu, or a click on one of them. */
async function openMenu(topic: string): Promise<string[]> {
  await card(topic).getByRole("button", { name: "More" }).click();
  const items = mia.getByRole("menuitem");
  await items.first().waitFor();
  return items.allTextContents();
}

async function choose(topic: string, item: string): Promise<void> {
  await openMenu(topic);
  await mia.getByRole("menuitem", { name: item }).click();
}

const fill = (label: string, text: string) => dialog().getByLabel(label).fill(text);

test("the form keeps its content until the server has accepted the meeting", async () => {
  await button("Schedule meeting").click();
  await fill("Topic", "<i>Plan</i> A");
  await fill("Notes", "Bring numbers");
  server.control.rules.add({
    on: "conferencecreatedetached",
    part: "request",
    do: "fail",
    times: 1,
  });
  await confirm();
  await closeToast("Couldn’t start the meeting");
  await expect.poll(() => mia.getByRole("alert").count()).toBe(0);
  server.control.rules.add({
    on: "conferencecreatedetached",
    part: "request",
    do: "drop",
    times: 1,
  });
  const countRequests = () => server.control.arrived("conferencecreatedetached").length;
  const before = countRequests();
  await confirm();
  await expect.poll(countRequests).toBe(before + 1);
  server.actions.cut("mia");
  await closeToast("Couldn’t start the meeting");
  await expect.poll(() => mia.evaluate(() => $profile.user?.isOnline)).toBe(true);
  await dialog().getByLabel("Notes").press("Escape");
  await mia.getByText("Your changes aren’t saved").waitFor();
  await dialog().getByRole("button", { name: "Cancel" }).click();
  await expect.poll(() => mia.getByRole("dialog").count()).toBe(1);
  expect(await dialog().getByLabel("Notes").inputValue()).toBe("Bring numbers");
  await confirm();
  await noDialog();
  await button("Scheduled").click();
  await card("<i>Plan</i> A").waitFor();
});

test("a scheduled meeting can be changed and shared with two chats", async () => {
  await choose("Plan", "Edit");
  await fill("Topic", "Plan B");
  await dialog().getByLabel("Duration").selectOption("1 hr");
  await confirm();
  await noDialog();
  await expect.poll(() => card("Plan B").textContent()).toContain("(\u00a01\u00a0hr\u00a0)");

  await choose("Plan B", "Share");
  for (const name of ["Tom Becker", "Design"]) {
    await dialog().locator("section").nth(1).getByText(name, { exact: true }).click();
  }
  await confirm();
  await noDialog();
  for (const gid of [TOM, server.actions.chatNamed("Design")]) {
    const read = () => server.actions.messages(gid).at(-1)?.content;
    await expect.poll(read).toContain('"conferenceInvite"');
  }
});

test("a meeting can be joined by number, and a wrong one shows an error", async () => {
  await button("Join meeting").click();
  await dialog().getByRole("textbox").fill("000-000-000");
  await dialog().getByRole("button", { name: "Join meeting" }).click();
  await closeToast("There’s no such meeting");
  await noDialog();

  const number = /\d{3} \d{3} \d{3}/.exec((await card("Stand-up").textContent()) ?? "")?.[0] ?? "";
  await button("Join meeting").click();
  await dialog().getByRole("textbox").pressSequentially(number.replaceAll(" ", ""));
  expect(await dialog().getByRole("textbox").inputValue()).toBe(number);
  await dialog().getByRole("button", { name: "Join meeting" }).click();
  const meeting = await findWindow(application, mia);
  await card("Stand-up").getByRole("button", { name: "Go to the meeting" }).waitFor();
  await meeting.evaluate(() => void shellAPI.currentWindow.destroy());
  await card("Stand-up").getByRole("button", { name: "Join", exact: true }).waitFor();
});

test("only the organiser can cancel a scheduled meeting", async () => {
  expect(await openMenu("产品演示")).toEqual(["Share"]);
  await expect
    .poll(async () => {
      // A menu that is still opening ignores the key.
      await mia.keyboard.press("Escape");
      return mia.getByRole("menuitem").count();
    })
    .toBe(0);
  await choose("Plan B", "Cancel");
  await dialog().getByRole("button", { name: "Cancel meeting" }).click();
  await expect.poll(() => card("Plan B").getByRole("button", { name: "Join" }).count()).toBe(0);
  await choose("Plan B", "Delete");
  await confirm();
  await expect.poll(() => card("Plan B").count()).toBe(0);
  expect(server.control.wrong()).toEqual([]);
});

test("a call to some members of a group can be hidden from the others", async () => {
  await openChat(mia, server.actions.chatNamed("Design"));
  await mia.locator(".app-chat:not(.hidden) [data-id=create-conference]").click();
  await dialog().locator("section").nth(1).locator(".item").first().click();
  await button("More settings").click();
  const question = mia.getByRole("radiogroup", { name: "Tell group members" });
  await question.getByLabel("No").click();
  await mia.keyboard.press("Escape");
  await dialog().getByRole("button", { name: "OK", exact: true }).click();
  const meeting = await findWindow(application, mia);
  await meeting.evaluate(() => void shellAPI.currentWindow.destroy());
  const { params = [] } = server.control.arrived("conferencecreatedetached").at(-1) ?? {};
  const [cgid, invitee, , , , , , , , isPrivate, isInner] = params as unknown[];
  expect([cgid, isPrivate, isInner]).toEqual([server.actions.chatNamed("Design"), true, false]);
  expect(invitee).toHaveLength(1);
});
