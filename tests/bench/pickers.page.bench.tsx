/*
 * Measures how long the pickers for members, departments and chats take until their first rows are
 * laid out, with little data and with much. One helper mounts a view by itself and watches the
 * page for a given row, another opens the real dialog for chats and closes it again. The members
 * and groups stored at the start serve the whole file, and the department tree and the remote
 * search are replaced by prepared answers. Small and large cases take turns, and the test fails if
 * the large one takes too much longer.
 */
import "@/platform/testing/bridge";
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { beforeAll, test, vi } from "vitest";
import { displayHide } from "@/components/display";
import { enter, list } from "@/core/im/testing/account";
import * as departments from "@/core/members/depts-store";
import { membersStore } from "@/core/members/members-store";
import { setDebugLogLevel } from "@/utils/debug";
import ChatsOptionList from "@/views/chats/chats-option-list";
import { showChatsSelectDialog } from "@/views/chats/chats-select-dialog";
import useRecentChats from "@/views/chats/use-chat/use-recent-chats";
import { MemberSelectDialog } from "@/views/common/member-select-dialog";
import MembersSelectDialog from "@/views/common/members-select-dialog";
import "@/style/index.css";
import { compare, report, timeOf, undisturbed } from "./ratio";

// With spy, the module keeps its real functions, but single ones can be given prepared results, as
// fetchMembersListOfDept is below.
vi.mock("@/core/members/depts-store", { spy: true });
setDebugLogLevel(0);

const OPTION = ".app-chats-option-list > [role=checkbox]";

/**
 * Ids start at 10, so three people get 10, 11 and 12. This keeps them apart from 1 and 2, the
 * members of the chats created further down.
 */
const peopleIDs = (count: number) => Array.from({ length: count }, (_, place) => place + 10);

beforeAll(async () => {
  await enter();
  const people = peopleIDs(10_000).map((id) => ({ id, account: `p${id}`, realname: `P ${id}` }));
  membersStore.store(people, { putToDatabase: false });
  list({ gid: "small", members: peopleIDs(100) }, { gid: "large", members: peopleIDs(10_000) });
});

/** Shows a picker until the last of its first rows is laid out. */
async function open(view: ReactNode, lastRow: string): Promise<void> {
  const holder = document.createElement("div");
  holder.style.height = "500px";
  document.body.append(holder);
  const root = createRoot(holder);
  root.render(view);
  // React draws after this code has yielded, so the observer is in place before the first change.
  // If it were added later, it could miss the last change and never resolve.
  await new Promise<void>((resolve) => {
    const observer = new MutationObserver(() => {
      // A missing row gives undefined and a hidden one 0, and both keep waiting. Reading the
      // height also forces the layout, which thereby becomes part of the measured time.
      if (!holder.querySelector(lastRow)?.getBoundingClientRect().height) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(holder, { childList: true, subtree: true });
  });
  root.unmount();
  holder.remove();
}

test("selecting a member of a large group", async () => {
  const openFor = (gid: string) => () =>
    open(<MemberSelectDialog chatGid={gid} />, "[role=radio]:nth-of-type(100)");
  await compare({
    name: "opening the picker for one member in a group of 10,000 against one of 100",
    baseline: openFor("small"),
    subject: openFor("large"),
    atMost: 1.5,
    rounds: 25,
  });
});

/** @param widths how many departments each one has below it, from the top down */
function createDepts([width = 0, ...below]: readonly number[], id = 1): departments.Dept[] {
  // Ids are the parent's times 100 plus the place, which keeps them unique while no width exceeds
  // 100. [2, 6] gives 2 + 12 = 14 departments, and [4, 4, 4, 4, 7] gives 4 + 16 + 64 + 256 + 1792
  // = 2132. When no widths are left, the width is 0 and the recursion ends.
  return Array.from({ length: width }, (_, place) => {
    const own = id * 100 + place;
    return { id: own, name: `Department ${own}`, children: createDepts(below, own) };
  });
}

test("selecting several people in a company with many departments", async () => {
  vi.mocked(departments.fetchMembersListOfDept).mockResolvedValue({
    data: peopleIDs(100),
    pager: { recTotal: 50_000 },
  } as never);
  const fetchTree = vi.spyOn(departments.deptsStore, "fetchDeptsTree");
  const openWith = (widths: readonly number[]) => {
    // The tree is built once, outside the measured function. Its answer is set again at each
    // opening, because baseline and subject take turns with the same spy.
    const tree = createDepts(widths);
    return () => {
      fetchTree.mockResolvedValue(tree);
      const last = ".app-depts-menu > .item:nth-of-type(15)";
      return open(<MembersSelectDialog scopes={["depts"]} />, last);
    };
  };
  await compare({
    name: "opening the picker for several people with 2,000 departments against 14",
    baseline: openWith([2, 6]),
    subject: openWith([4, 4, 4, 4, 7]),
    atMost: 1.5,
    rounds: 25,
  });
});

const OPENINGS = 12;
/** Milliseconds until the menu follows the chats, and until a search has asked the server. */
const SETTLED = 500;
const ASKED = 50;

const wait = (time: number) => new Promise((resolve) => setTimeout(resolve, time));

/** Shows the dialog as people do, until its first page is laid out. */
async function openChatsPicker(): Promise<number> {
  const lastRow = `[role=dialog] ${OPTION}:nth-of-type(20)`;
  let isShown = false;
  const time = await timeOf(async () => {
    void showChatsSelectDialog({}, () => {
      isShown = true;
    });
    while (!document.querySelector(lastRow)?.getBoundingClientRect().height) await wait(0);
  });
  // The rows can be there before the dialog reports that it is shown, so hiding waits for the
  // report. The next opening looks for the same selector and must not start while this dialog is
  // still there. None of this counts in the time.
  while (!isShown) await wait(0);
  await new Promise<unknown>((resolve) => displayHide(undefined, resolve));
  return time;
}

/** Stands in the main window. */
function RecentChats() {
  return useRecentChats().length;
}

test("selecting chats in a large company", async () => {
  const menu = createRoot(document.createElement("div"));
  menu.render(<RecentChats />);
  const fetchTree = vi.spyOn(departments.deptsStore, "fetchDeptsTree");
  const createChats = (count: number) =>
    Array.from({ length: count }, (_, place) => {
      // 7919 shares no factor with 100 or 5000, so each id from 1 to the count occurs once, in
      // scattered order. Place 1 gets 20 among 100 chats and 2920 among 5000.
      const [gid, id] = [`g${place}`, 1 + ((place * 7919) % count)];
      const said = { id, index: 1, gid: `m${id}`, cgid: gid, user: 2, contentType: "plain" };
      const about = { name: `${place % 7} Project ${place}`, members: [1, 2] };
      return { gid, ...about, lastMessageInfo: { ...said, content: "Hello" } };
    });
  const companies = [
    { chats: createChats(100), tree: createDepts([2, 6]), people: 400 },
    { chats: createChats(5000), tree: createDepts([4, 4, 4, 4, 7]), people: 50_000 },
  ];
  const openings: [number[], number[]] = [[], []];
  const searches: [number[], number[]] = [[], []];
  let answer = (): void => {};
  // The order is small, large, small, large, so place % 2 tells the size, and a slow phase of the
  // machine is less likely to hit just one of them.
  for (const [place, { chats, tree, people }] of [...companies, ...companies].entries()) {
    list(...chats);
    fetchTree.mockResolvedValue(tree);
    await wait(SETTLED);
    const found = { list: membersStore.getMembers(peopleIDs(20)), pager: { recTotal: people } };
    vi.spyOn(membersStore, "searchFromRemote").mockImplementation(
      () =>
        new Promise((resolve) => {
          // Keeps the search pending until the test calls answer, so the moment of the server's
          // reply is known.
          answer = () => resolve(found as never);
        }),
    );
    for (let opening = 0; opening < OPENINGS; opening += 1) {
      openings[place % 2]?.push(await openChatsPicker());
      const shown = open(<ChatsOptionList searchValue="p" onClickChat={() => {}} />, OPTION);
      // The search must have asked by now. Otherwise answer would still belong to the search
      // before it, and the one being measured would keep waiting.
      await wait(ASKED);
      // The clock starts before the answer is given, so the time covers handling the answer and
      // laying out the first result, without the wait before it.
      const time = timeOf(() => shown);
      answer();
      searches[place % 2]?.push(await time);
    }
  }
  menu.unmount();
  for (const [name, [small, large], atMost] of [
    ["opening the picker for chats in a large company against a small one", openings, 1.5],
    ["from the server's answer to the first results there", searches, 1.2],
  ] as const) {
    console.log(`${undisturbed(small).toFixed(1)} and ${undisturbed(large).toFixed(1)} ms`);
    report(name, undisturbed(large) / undisturbed(small), atMost);
  }
});
