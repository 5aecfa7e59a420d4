import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { executeCommand, registerCommand } from "@/core/commander";
import { FileData } from "@/core/files/file-data";
import { previewFile } from "@/core/files/files-ui";
import { initLang, lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { CodedError } from "@/utils/coded-error";
import { setDebugLogLevel } from "@/utils/debug";
import { perform } from "./perform";

setDebugLogLevel(0);

let user: User;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  user = createUser({ server: "https://a.b", account: "mia" });
  setCurrentUser(user);
});
afterEach(async () => {
  for (const close of document.querySelectorAll<HTMLElement>(".messager .btn")) close.click();
  await expect.poll(toasts).toEqual([]);
  vi.restoreAllMocks();
});

const toasts = () =>
  [...document.querySelectorAll(".messager .content")].map((one) => one.textContent);

const fail = (error: unknown) => () => Promise.reject(error);
const unknownCommand = () => executeCommand("showAlert", "");
const FAILED = "COMMON_ERROR";
const LOST = "SOCKET_CLOSE_ABNORMAL";
const FORBIDDEN = "ACTION_NOT_ALLOWED";

test.each<[string, "unverified" | "disconnect" | "online", () => unknown, string]>([
  ["a command that isn't registered", "online", unknownCommand, FAILED],
  ["a dialog that can't be loaded", "online", fail(new TypeError("Failed to fetch")), FAILED],
  ["a dialog of the login page", "unverified", fail(new TypeError("Failed to fetch")), FAILED],
  ["a request without a connection", "disconnect", fail(new CodedError("SOCKET_CLOSED")), LOST],
  ["a forbidden action, offline", "disconnect", fail(new CodedError(FORBIDDEN)), FORBIDDEN],
])("a click that fails says so: %s", async (_, status, operation, code) => {
  user.status = status;
  expect(await perform(operation)).toBeUndefined();
  await expect.poll(toasts).toEqual([lang.error(code)]);
});

test("an action that was cancelled shows nothing", async () => {
  await perform(fail(undefined));
  await perform(fail(FORBIDDEN));
  await expect.poll(toasts).toEqual([lang.error(FORBIDDEN)]);
});

test("a click on a file whose viewer can't be opened says so", async () => {
  registerCommand("openTextEditor", fail(new TypeError("Failed to fetch")));
  previewFile(FileData.create({ gid: "f", name: "notes.txt", id: 5 }));
  await expect.poll(toasts).toEqual([lang.error(FAILED)]);
});
