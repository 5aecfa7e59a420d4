import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { enter, leave, list, ME } from "@/core/im/testing/account";
import { membersStore } from "@/core/members/members-store";
import { chatsStore } from ".";

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

test.each([
  [
    "finds each colleague once, also those found by the server",
    () => [membersStore.getMemberOrTemp(2)],
  ],
  ["still finds colleagues with a chat if the server can't be reached", () => Promise.reject()],
])("a search %s", async (_, searchPeople) => {
  vi.spyOn(membersStore, "searchFromRemote").mockImplementation(async () => searchPeople());
  const tom = { gid: `${ME}&2`, type: "one2one", theOtherMemberID: 2, name: "Tom" };
  list(tom, { gid: "g", name: "Tom's team" }, { gid: "other", name: "Design" });
  const found = await chatsStore.searchChats("tom", { searchFromRemote: true });
  expect(found.map(({ gid }) => gid).sort()).toEqual([tom.gid, "g"]);
});

test.each([
  // First, because the dictionary is loaded with the first search.
  ["yangben", ["samples"]],
  ["样本\u3000文件", ["samples"]],
  ["@tom", [`${ME}&2`, "g"]],
  ["#design", ["other"]],
  ["ｄｅｓｉｇｎ", ["other"]],
])("%s also finds chats by name", async (text, expected) => {
  const tom = { gid: `${ME}&2`, type: "one2one", theOtherMemberID: 2, name: "Tom" };
  list(
    tom,
    { gid: "g", name: "Tom's team" },
    { gid: "other", name: "Design" },
    { gid: "samples", name: "文件样本" },
  );
  const found = await chatsStore.searchChats(text);
  expect(found.map(({ gid }) => gid)).toEqual(expected);
});
