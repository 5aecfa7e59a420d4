/** Two people hand each other files, without the server in between. */
import { createHash, randomBytes } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { type DevServer, startDevServer } from "@dev-server/server";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Application, startApplication } from "./harness/application";
import { dropFiles, logInAs, openChat, openMainWindow } from "./harness/main-window";
import { replaceSaveDialog, type SaveDialog } from "./harness/save-dialog";

const PAIR = "1&2";

interface Client {
  readonly application: Application;
  readonly page: Page;
  readonly saveDialog: SaveDialog;
}

let server: DevServer;
let mia: Client;
let tom: Client;

async function start(account: string): Promise<Client> {
  const saveDialog = replaceSaveDialog();
  const application = await startApplication({
    config: { ui: { defaultLang: "en" } },
    env: { PATH: saveDialog.path },
  });
  const page = await openMainWindow(application);
  await logInAs(page, server, account);
  await openChat(page, PAIR);
  return { application, page, saveDialog };
}

beforeAll(async () => {
  server = await startDevServer();
  [mia, tom] = await Promise.all([start("mia"), start("tom")]);
}, 60_000);
afterAll(async () => {
  for (const client of [mia, tom]) {
    await client?.application.stop();
    client?.saveDialog.remove();
  }
  await server?.stop();
});

const digest = (content: Buffer): string => createHash("sha256").update(content).digest("hex");
const rows = ({ page }: Client) => page.locator(".app-chat:not(.hidden) .app-transfer-item");

function createFile(name: string, size: number): string {
  const path = join(mia.application.folder, name);
  writeFileSync(path, randomBytes(size));
  return path;
}

/** Drops files on the chat and chooses the way past the server. */
async function offer(...files: string[]): Promise<void> {
  await mia.page.locator(".app-chat:not(.hidden) .app-chat-title .status-online").waitFor();
  await dropFiles(mia.page, ...files);
  await mia.page.getByText("Send directly").click();
  await mia.page.locator(".modal .action-submit").click();
}

test("files arrive as they were sent", async () => {
  const files = [createFile("film.mkv", 9_000_000), createFile("note.txt", 1)];
  await offer(...files);
  for (const [index, file] of files.entries()) {
    const target = join(tom.application.folder, `saved-${index}`);
    tom.saveDialog.answer(target);
    await rows(tom).getByRole("button", { name: "Accept" }).first().click();
    await expect.poll(() => existsSync(target)).toBe(true);
    expect(digest(readFileSync(target))).toBe(digest(readFileSync(file)));
    expect(existsSync(`${target}.tmp`)).toBe(false);
  }
  for (const client of [mia, tom]) await rows(client).first().waitFor({ state: "detached" });
});
