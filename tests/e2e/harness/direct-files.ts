/** Clients that send each other files directly. */
import { randomBytes } from "node:crypto";
import { appendFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { DevServer } from "@dev-server/server";
import type { Locator } from "playwright-core";
import type { ApplicationOptions } from "./application";
import { type Client, startClient } from "./client";
import { dropFiles, openChat } from "./main-window";
import { replaceSaveDialog, type SaveDialog } from "./save-dialog";

const MEGABYTE = 1_000_000;

export interface FileClient extends Client {
  readonly saveDialog: SaveDialog;
  /** The rows of transfers above the send box. */
  readonly rows: Locator;
  stop(): Promise<void>;
}

export async function startFileClient(
  server: DevServer,
  account: string,
  { env, ...options }: ApplicationOptions = {},
): Promise<FileClient> {
  const saveDialog = replaceSaveDialog();
  const { application, page } = await startClient(server, account, {
    env: { PATH: saveDialog.path, ...env },
    ...options,
  });
  await openChat(page, "1&2");
  const rows = page.locator(".app-chat:not(.hidden) .app-transfer-item");
  const stop = async (): Promise<void> => {
    await application.stop();
    saveDialog.remove();
  };
  return { application, page, saveDialog, rows, stop };
}

/** Creates a file with random content. */
export function createFile({ application }: Client, name: string, size: number): string {
  const path = join(application.folder, name);
  writeFileSync(path, randomBytes(size % MEGABYTE));
  for (let rest = size - (size % MEGABYTE); rest > 0; rest -= MEGABYTE) {
    appendFileSync(path, randomBytes(MEGABYTE));
  }
  return path;
}

/** Drops files on the open chat and chooses to send them directly. */
export async function offerDirectly({ page }: Client, ...files: string[]): Promise<void> {
  await page.locator(".app-chat:not(.hidden) .app-chat-title .status-online").waitFor();
  await dropFiles(page, ...files);
  await page.getByText("Send directly").click();
  await page.locator(".modal .action-submit").click();
}

/** Accepts the first offered file. */
export async function accept({ rows, saveDialog }: FileClient, target: string): Promise<void> {
  saveDialog.answer(target);
  await rows.getByRole("button", { name: "Accept" }).first().click();
}
