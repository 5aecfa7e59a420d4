import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test } from "vitest";
import { saveWaitingRows } from "@/core/db/write-queue";
import { restoreLostAccounts, startAccountFiles } from "./account-files";
import { createUser } from "./index";
import { forgetSavedKey, getUserListFromStore, removeUserFromStore } from "./user-store";

const save = (account: string, rememberMe = true) =>
  createUser({ server: "host", account, authKey: "tavrix", rememberMe }).saveNow();
const list = () =>
  getUserListFromStore()
    .map(({ account, authKey }) => `${account} ${authKey ? "with" : "without"} key`)
    .sort();

let stop = () => {};
beforeEach(() => {
  stop = startAccountFiles();
});
afterEach(() => stop());

test("accounts that the browser has lost are restored, but no removed accounts and keys", async () => {
  await restoreLostAccounts();
  for (const account of ["mia", "tom", "sofia", "robin"]) save(account);
  await saveWaitingRows();
  removeUserFromStore("tom@host__11443");
  save("sofia", false);
  const [robin] = getUserListFromStore().filter(({ account }) => account === "robin");
  forgetSavedKey("robin@host__11443", robin?.authKey ?? "");
  await saveWaitingRows();
  const saved = list();
  expect(saved).toEqual(["mia with key", "robin without key", "sofia without key"]);

  localStorage.clear();
  await restoreLostAccounts();
  expect(list()).toEqual(saved);

  // Otherwise the files aren't read.
  localStorage.removeItem("USER::mia@host__11443");
  await restoreLostAccounts();
  expect(list()).toEqual(saved.slice(1));
});

test("a change that was saved while the page closed is copied at the next start", async () => {
  await restoreLostAccounts();
  stop();
  save("jonas");
  stop = startAccountFiles();
  await restoreLostAccounts();
  await saveWaitingRows();
  localStorage.clear();
  await restoreLostAccounts();
  expect(list()).toContain("jonas with key");
});

test("a forgotten key is deleted from its file on a full disk, too", async () => {
  save("mia");
  await saveWaitingRows();
  localAPI.fsWriteFilePromise = async () => {
    throw new Error("ENOSPC");
  };
  save("mia", false);
  await saveWaitingRows();
  localStorage.clear();
  await restoreLostAccounts();
  expect(list()).not.toContain("mia with key");
});
