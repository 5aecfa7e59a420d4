/*
 * Runs the group management view against a faked socket. Requests go through sendAndListen, which
 * looks up a reply by method in replies and notes group requests in sent; the tests change replies
 * while the view is open to bring about failures, late answers and changes by others. The default
 * reply writes search text, order and page number into the group's name, so the text of a row
 * tells which request it came from. Both variables are set up again before each test.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { displayHide } from "@/components/display";
import type { RawValues } from "@/core/db/entity";
import { events } from "@/core/events";
import { enter, leave, ME } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import type { LangKey } from "@/lang/zh-cn";
import { CodedError } from "@/utils/coded-error";
import { setDebugLogLevel } from "@/utils/debug";
import { GroupManagement } from ".";

setDebugLogLevel(0);

type Answer = Partial<Pick<SocketMessage, "data" | "pager">>;

/** Method and parameters of the requests about groups. */
let sent: unknown[][];
/** Replies by method. A missing one is a refusal. */
let replies: Record<string, (...params: never[]) => Answer | Promise<Answer>>;

/**
 * The later spread wins, so fields replace the defaults: a group that isn't archived, with user 2
 * as owner and users 2 and 3 as members.
 */
const group = (id: number, fields: RawValues = {}): RawValues => ({
  ...{ id, gid: `g${id}`, name: `Group ${id}`, type: "group", public: false, userCount: 2 },
  ...{ groupOwner: 2, createdDate: 1_700_000_000, archiveDate: 0, members: [2, 3] },
  ...fields,
});

/** Replies with one group per page, whose name tells what was requested. */
const nameByQuery = (search: string, pager: { pageID: number }, sort: string): Answer => ({
  data: [group(pager.pageID, { name: `${search} ${sort} ${pager.pageID}`.trim() })],
  pager: { ...pager, recTotal: 45 },
});

beforeEach(async () => {
  await initLang();
  const user = await enter();
  // The view is for admins; the last test takes this away again and is led to the chats.
  user.$set("admin", "super");
  location.hash = "#/exts/app/group";
  stage.style.width = "900px";
  sent = [];
  replies = { chatSearch: nameByQuery };
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // A reply may be a promise, which lets a test hold an answer back.
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value, wantWholeMessage) => {
    const { method, params = [] } = SocketMessage.create(value);
    // Noted before the reply is looked up, so refused and pending requests count too. Methods that
    // don't begin with "chat", such as userGetList, are left out.
    if (method.startsWith("chat")) sent.push([method, ...params]);
    const reply = replies[method];
    // The reason appears on the page, where tests look for it, as in "no chatSearch".
    if (!reply) throw new CodedError("SOCKET_FAIL", { reason: `no ${method}` });
    const answer = await reply(...(params as never[]));
    const message = SocketMessage.receive({ method, ...answer });
    // Callers get the whole message if they ask for it, otherwise its data, or true for a reply
    // without data.
    return (wantWholeMessage ? message : (message?.data ?? true)) as never;
  });
});
afterEach(async () => {
  displayHide();
  // Comes before leave, which then has the real socket method again.
  vi.restoreAllMocks();
  await leave();
});

const rows = (): string[] =>
  [...stage.querySelectorAll<HTMLElement>("tbody tr")].map((row) => row.textContent);
/**
 * Passes with exactly one row, so rows left over from an earlier answer make it fail.
 */
const showsRow = (text: string) =>
  vi.waitFor(() => expect(rows()).toEqual([expect.stringContaining(text)]));
const press = (key: LangKey) =>
  page
    .getByRole("button", { name: lang.string(key) })
    .first()
    .click();
const pageNumber = () => stage.querySelector(".pager-number strong")?.textContent;

const menuItems = (): string[] =>
  page
    .getByRole("menuitem")
    .elements()
    .map(({ textContent }) => textContent);
/**
 * Rows count from 0. The whole menu is compared, including the order, so a repeated or additional
 * item fails.
 */
async function expectMenu(row: number, ...keys: readonly LangKey[]): Promise<void> {
  const target = stage.querySelectorAll("tbody tr")[row];
  target?.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true }));
  await vi.waitFor(() => expect(menuItems()).toEqual(keys.map((key) => lang.string(key))));
  // It can be clicked when it has its place.
  await expect.poll(() => document.querySelector(".contextmenu.in")).not.toBeNull();
}
/**
 * Exact, because one label can be part of another.
 */
const choose = (key: LangKey) =>
  page.getByRole("menuitem", { name: lang.string(key), exact: true }).click();

test("the newest question counts, and a new search begins on page 1 in the default order", async () => {
  draw(<GroupManagement app={{ id: "group" }} />);
  await showsRow("createdDate_desc 1");
  await press("ext.group.groupName");
  await press("pager.next");
  await showsRow("name_asc 2");

  // Each entry lets one request go on, so the test decides in which order the answers arrive.
  const late: (() => void)[] = [];
  replies.chatSearch = async (...query: Parameters<typeof nameByQuery>) => {
    await new Promise<void>((resolve) => late.push(resolve));
    return nameByQuery(...query);
  };
  await press("pager.next");
  // The spaces must be gone from the request: nameByQuery trims only the ends of the whole name,
  // so an untrimmed search would leave two spaces after "ops".
  await userEvent.fill(page.getByRole("textbox"), " ops ");
  await vi.waitFor(() => expect(late).toHaveLength(2));
  late[1]?.();
  await showsRow("ops createdDate_desc 1");
  // This is the older request, for page 3 by name. Its answer comes after that of the search and
  // must not replace it; the next sort still has to belong to "ops".
  late[0]?.();
  await press("ext.group.groupName");
  await vi.waitFor(() => expect(late).toHaveLength(3));
  late[2]?.();
  await showsRow("ops name_asc 1");
});

test("after a failure the page number belongs to the rows again, and a failed search shows no others", async () => {
  draw(<GroupManagement app={{ id: "group" }} />);
  await showsRow("createdDate_desc 1");
  // From here on the search is refused, first for another page and then for another text. The old
  // rows may stay in the first case, together with their number 1, but not in the second, where
  // they wouldn't match the text.
  delete replies.chatSearch;
  await press("pager.next");
  await expect.element(page.getByText("no chatSearch")).toBeVisible();
  await showsRow("createdDate_desc 1");
  expect(pageNumber()).toBe("1");

  await userEvent.fill(page.getByRole("textbox"), "ops");
  await expect.element(page.getByRole("table")).not.toBeInTheDocument();
  replies.chatSearch = nameByQuery;
  await press("common.rerequest");
  await showsRow("ops createdDate_desc 1");
});

test("changes elsewhere update the rows in place, several of them with one request", async () => {
  draw(<GroupManagement app={{ id: "group" }} />);
  await showsRow("createdDate_desc 1");
  // Replaced by the resolver of the pending request. The fake notes a request and calls its reply
  // without a pause between them, so once sent has an entry, the resolver is in place.
  let answer = (_: Answer): void => {};
  replies.chatSearch = () =>
    new Promise((resolve) => {
      answer = resolve;
    });
  sent = [];
  // Four events in one go, among them the same one twice, have to lead to a single request.
  for (const name of ["rename", "chatArchive", "groupMerge", "rename"] as const)
    events.emit(`group.management.${name}`);
  await vi.waitFor(() => expect(sent).toHaveLength(1));
  // The old row has to stay while the answer is pending.
  await showsRow("createdDate_desc 1");
  answer({ data: [group(1, { name: "Renamed" })], pager: { recTotal: 1 } });
  await showsRow("Renamed");
  expect(sent).toHaveLength(1);
});

test("when the last page becomes empty, the one before it is shown", async () => {
  draw(<GroupManagement app={{ id: "group" }} />);
  await showsRow("createdDate_desc 1");
  // 45 groups make five pages. The next reply knows only 40, so page 5 is empty when it is loaded
  // again and the view has to ask for page 4.
  await press("pager.last");
  await showsRow("createdDate_desc 5");
  replies.chatSearch = (...[search, pager, sort]: Parameters<typeof nameByQuery>) =>
    pager.pageID > 4
      ? { data: [], pager: { ...pager, recTotal: 40 } }
      : { ...nameByQuery(search, pager, sort), pager: { ...pager, recTotal: 40 } };
  await press("ext.group.reload");
  await showsRow("createdDate_desc 4");
  expect(pageNumber()).toBe("4");
});

test("each menu has its items once, and an item does what its label says", async () => {
  const both = [group(1), group(2, { archiveDate: 1_700_000_000 })];
  replies.chatSearch = () => ({ data: both, pager: { recTotal: 2 } });
  draw(<GroupManagement app={{ id: "group" }} />);
  await vi.waitFor(() => expect(rows()).toHaveLength(2));
  // Removes the view and creates it a second time, which would show up as doubled items if each
  // creation added its own.
  draw(null);
  draw(<GroupManagement app={{ id: "group" }} />);
  await vi.waitFor(() => expect(rows()[0]).toContain("Group 1"));
  await expectMenu(1, "ext.group.memberManagement", "chat.group.unarchive");
  await choose("chat.group.unarchive");
  // The group can't be fetched, so nothing is changed.
  await expect.element(page.getByText("no chatGetByGid")).toBeVisible();
  // The last request is the one that was refused, so no chatArchive followed it.
  expect(sent.at(-1)?.[0]).toBe("chatGetByGid");

  // Somebody else has archived it in the meantime.
  replies.chatGetByGid = () => ({ data: group(1, { archiveDate: 1_700_000_000 }) });
  replies.chatArchive = () => ({});
  await expectMenu(
    0,
    ...(["ext.group.memberManagement", "ext.group.groupRename"] as const),
    ...(["ext.group.mergeGroup", "chat.group.archive"] as const),
  );
  await choose("chat.group.archive");
  // True, although the fetched group is already archived: the item follows its label and doesn't
  // switch to the opposite of the newest state.
  await vi.waitFor(() => expect(sent.at(-1)).toEqual(["chatArchive", true, "g1"]));
});

const person = (id: number, fields: RawValues = {}): RawValues => ({
  ...{ id, account: `p${id}`, isOwner: false, isAdmin: false, join: 1_700_000_000 },
  ...fields,
});

test("members can be given the roles that they don't have, and the owner can't be removed", async () => {
  replies.chatGetByGid = () => ({ data: group(1) });
  replies.chatGetMemberDetails = () => ({
    data: [person(2, { isOwner: true }), person(3, { isAdmin: true }), person(4)],
    pager: { recTotal: 3 },
  });
  // Gives back exactly the users that were asked for, whatever their ids.
  replies.userGetList = (ids: number[]) => ({ data: ids.map((id) => person(id)) });
  draw(<GroupManagement app={{ id: "group" }} />);
  await showsRow("createdDate_desc 1");
  await press("ext.group.memberManagement");
  await vi.waitFor(() => expect(rows()).toHaveLength(3));
  await vi.waitFor(() =>
    expect(sent).toContainEqual([
      "chatGetMemberDetails",
      "g1",
      { pageID: 1, recPerPage: 10 },
      "member_asc",
      "",
    ]),
  );
  // In the order of the rows: the owner, an admin and a plain member. The owner's menu has just
  // the tip, and the other two differ in whether the admin role can be given or taken.
  const labels: readonly LangKey[][] = [
    ["ext.group.kickOwnerTip"],
    ["chat.kickOffFromGroup", "ext.group.setOwner", "ext.group.removeGroupAdmin"],
    ["chat.kickOffFromGroup", "ext.group.setOwner", "ext.group.setGroupAdmin"],
  ];
  // The menu of the last row stays open after the loop, so the choice below is about user 4.
  for (const [row, keys] of labels.entries()) {
    await expectMenu(row, ...keys);
  }

  replies.chatAddAdmins = () => ({});
  await choose("ext.group.setGroupAdmin");
  // The request is sent after the dialog's first button has been pressed.
  await page.getByRole("dialog").getByRole("button").first().click();
  await vi.waitFor(() => expect(sent).toContainEqual(["chatAddAdmins", "g1", [4], ME]));

  await press("common.back");
  await showsRow("createdDate_desc 1");
});

test("others get to the chats instead", async () => {
  getCurrentUser()?.$set("admin", "no");
  draw(<GroupManagement app={{ id: "group" }} />);
  await vi.waitFor(() => expect(location.hash).toBe("#/chats"));
  expect(stage.textContent).toBe("");
  // The check comes before the first request, so somebody without the right doesn't even ask for
  // the groups.
  expect(sent).toEqual([]);
});
