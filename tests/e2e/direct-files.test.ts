/** Files that are sent directly from one client to another. */
import { createHash } from "node:crypto";
import { existsSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import { type DevServer, startDevServer } from "@dev-server/server";
import { afterAll, beforeAll, expect, test } from "vitest";
import { waitFor } from "./harness/application";
import {
  accept,
  createFile,
  type FileClient,
  offerDirectly,
  startFileClient,
} from "./harness/direct-files";
import { openChat } from "./harness/main-window";
import { signalProcesses } from "./harness/processes";
import { openTray, type TestTray } from "./harness/tray";

let server: DevServer;
let tray: TestTray;
let mia: FileClient;
let tom: FileClient;

beforeAll(async () => {
  server = await startDevServer();
  tray = await openTray();
  [mia, tom] = await Promise.all([
    startFileClient(server, "mia"),
    startFileClient(server, "tom", { env: tray.env }),
  ]);
});
afterAll(async () => {
  for (const client of [mia, tom]) await client?.stop();
  tray?.stop();
  await server?.stop();
});

const digest = (path: string): string =>
  existsSync(path) ? createHash("sha256").update(readFileSync(path)).digest("hex") : "";

async function expectNoRows(): Promise<void> {
  for (const { rows } of [mia, tom]) await rows.first().waitFor({ state: "detached" });
}

test("files are received without changes", async () => {
  const files = [createFile(mia, "film.mkv", 9_000_000), createFile(mia, "note.txt", 1)];
  await offerDirectly(mia, ...files);
  for (const [index] of files.entries()) {
    const target = join(tom.application.folder, `saved-${index}`);
    await accept(tom, target);
    await expect.poll(() => files.some((file) => digest(file) === digest(target))).toBe(true);
    expect(existsSync(`${target}.tmp`)).toBe(false);
  }
  await expectNoRows();
});

/** Sends Tom a file, and leaves a second one pending on the same connection. */
async function beginTransfer(): Promise<void> {
  const files = [createFile(mia, "a.txt", 1), createFile(mia, "b.txt", 1)];
  await offerDirectly(mia, ...files);
  const target = join(tom.application.folder, "first");
  await accept(tom, target);
  await expect.poll(() => existsSync(target)).toBe(true);
}

test("closing, quitting and logging out ask while files are being transferred, and can be cancelled", async () => {
  await beginTransfer();
  const { page, rows } = tom;
  const question = page.locator(".modal").filter({ hasText: "Files are still being sent" });
  const decline = async (): Promise<void> => {
    await question.getByRole("button", { name: "Cancel" }).click();
    await question.waitFor({ state: "detached" });
    await rows.first().waitFor();
  };
  await page.evaluate(() => $profile.user?.config.set("ui.app.onClose", "close"));
  await page.evaluate(() => void shellAPI.currentWindow.close());
  await decline();
  const isVisible = () => page.evaluate(() => shellAPI.currentWindow.isVisible());
  await page.evaluate(() => shellAPI.currentWindow.hide());
  await expect.poll(isVisible).toBe(false);
  // After a second request within a second, the main process asks itself.
  await sleep(1100);
  await tray.choose(tray.icons.at(-1) ?? "", "Quit");
  await decline();
  await expect.poll(isVisible).toBe(true);

  const logOut = async (): Promise<void> => {
    await page.locator(".app-nav-user a").click();
    await page.getByText("Log out").click();
  };
  await logOut();
  await decline();
  await rows.getByRole("button", { name: "Decline" }).click();
  await expectNoRows();
});

test("if the connection is lost permanently, both sides see an error, and one click offers the file again", async () => {
  const file = createFile(mia, "film.mkv", 100_000_000);
  const target = join(tom.application.folder, "film.mkv");
  writeFileSync(target, "old");
  await offerDirectly(mia, file);
  await accept(tom, target);
  await waitFor("the first bytes", () => existsSync(`${target}.tmp`));
  signalProcesses(tom.application, "SIGSTOP");
  try {
    await mia.rows.getByText("Couldn’t upload").waitFor();
  } finally {
    signalProcesses(tom.application, "SIGCONT");
  }
  await tom.rows.first().waitFor({ state: "detached" });
  await tom.page.getByText("was interrupted").first().waitFor();
  expect(readFileSync(target, "utf8")).toBe("old");

  await mia.page.locator(".app-chat:not(.hidden) .status-online").first().waitFor();
  await mia.rows.getByRole("button", { name: "Upload again" }).click();
  await accept(tom, target);
  await expect.poll(() => statSync(target).size).toBe(100_000_000);
  expect(digest(target)).toBe(digest(file));
});

test("a simulated colleague on the development server receives files and sends a large one", async () => {
  const { page, rows } = mia;
  await openChat(page, "1&5");
  const file = createFile(mia, "plan.pdf", 3_000_000);
  await offerDirectly(mia, file);
  const messages = page.locator(".app-chat:not(.hidden) .app-message-content");
  await messages.getByText(digest(file)).waitFor();
  await rows.first().waitFor({ state: "detached" });

  await page.locator(".app-chat:not(.hidden) .app-chat-sendbox-editor").click();
  await page.keyboard.type("A large file, please");
  await page.keyboard.press("Enter");
  const target = join(mia.application.folder, "large");
  await accept(mia, target);
  await expect.poll(() => existsSync(target)).toBe(true);
  expect(statSync(target).size).toBe(200_000_000);
});
