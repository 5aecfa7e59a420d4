/*
 * Draws the option list against a test account and reads the rows as a user would see them. The
 * three tests cover the user's own chats, the colleagues and a mixed search, each with a further
 * page requested through the last row. Members and search results come from mocks that answer by
 * page number, so the order on screen can be compared exactly.
 */
import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list, ME } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import * as deptsStore from "@/core/members/depts-store";
import { membersStore } from "@/core/members/members-store";
import { Member } from "@/core/profile/member";
import { setDebugLogLevel } from "@/utils/debug";
import ChatsOptionList from ".";

setDebugLogLevel(0);

vi.mock("@/core/members/depts-store", { spy: true });

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const names = () =>
  [...stage.querySelectorAll("[role=checkbox] > .title")].map((row) => row.textContent);
/**
 * The row for loading more comes after the chats and exists only while there are more. The error
 * therefore also serves as proof that the list is complete.
 */
const askForMore = () => {
  const more = [...stage.querySelectorAll<HTMLElement>(".item")].at(-1);
  if (more?.textContent !== lang.string("common.loadMore")) throw new Error("That is all.");
  more.click();
};
/**
 * A larger `id` means a later message, as `date` and `index` grow with it.
 */
const said = (place: number, id: number) => ({
  ...{ id, index: place + id, gid: `m${id}`, cgid: `g${place}`, user: 2 },
  ...{ type: "normal", contentType: "plain", content: "x", date: 1_700_000_000_000 + id },
});

test("new messages don't move chats to another page", async () => {
  // One more chat than the default page of 20. The ids fall from 100 to 80, so "Group 0" is the
  // most recent and "Group 20" is left for the second page.
  const all = Array.from({ length: 21 }, (_, place) => ({
    ...{ gid: `g${place}`, name: `Group ${place}` },
    lastMessageInfo: said(place, 100 - place),
  }));
  list(...all);
  draw(<ChatsOptionList onClickChat={() => {}} />);
  const first = names();
  expect(first).toHaveLength(20);
  // Makes "Group 20" the most recent chat. If the list were simply sorted again, it would move to
  // the top and push a shown chat onto the next page.
  chatMessagesStore.store(said(20, 200), { putToDatabase: false, isNews: true });
  askForMore();
  await expect.poll(names).toHaveLength(21);
  expect(names()).toEqual([...first, "Group 20"]);
  expect(askForMore).toThrow();
});

test("the user isn't listed among the colleagues, and further pages are added at the end", async () => {
  // With two members per page and a total of 3, the second request has to bring member 9. Page
  // numbers start at 1, hence the subtraction in the mock.
  const pages = [[7, 8], [9]];
  const ask = vi.mocked(deptsStore.fetchMembersListOfDept).mockImplementation(async (_, pager) => ({
    data: pages[(pager?.pageID ?? 1) - 1] ?? [],
    pager: { recTotal: 3 },
  }));
  membersStore.store(
    [7, 8, 9].map((id) => new Member({ id, account: `m${id}`, realname: `M${id}` })),
  );
  const choose = vi.fn();
  const props = { excludes: [`${ME}&5`], recPerPage: 2, onClickChat: choose };
  draw(<ChatsOptionList type="contacts" {...props} />);
  await expect.poll(names).toEqual(["M7", "M8"]);
  // The excluded one-to-one chat is turned into its member, 5, and the user's own id is added.
  expect(ask.mock.calls[0]?.[2]).toEqual([5, ME]);
  askForMore();
  await expect.poll(names).toEqual(["M7", "M8", "M9"]);
  stage.querySelector<HTMLElement>("[role=checkbox]")?.click();
  expect(choose).toHaveBeenCalledWith(`${ME}&7`);
});

test("a search shows chats and colleagues together, the best first, and can load more", async () => {
  list({ gid: "team", name: "Ann's team" }, { gid: "other", name: "Lunch" });
  const find = (id: number, realname: string) => new Member({ id, account: `m${id}`, realname });
  // "Ann" matches better than "Joann" although it comes second, so the first page has to be
  // sorted.
  const pages = [[find(7, "Joann"), find(8, "Ann")], [find(9, "Anna")]];
  vi.spyOn(membersStore, "searchFromRemote").mockImplementation(async (_, options) => {
    const found = pages[(options?.pager?.pageID ?? 1) - 1] ?? [];
    membersStore.store(found);
    return Object.assign([], { list: found, pager: { recTotal: 3 } }) as never;
  });
  draw(<ChatsOptionList searchValue="ann" recPerPage={2} onClickChat={() => {}} />);
  await expect.poll(names).toEqual(["Ann", "Ann's team"]);
  askForMore();
  // "Anna" stays last whatever its score, because it came with the second page and shown rows
  // mustn't move.
  await expect.poll(names).toEqual(["Ann", "Ann's team", "Joann", "Anna"]);
});
