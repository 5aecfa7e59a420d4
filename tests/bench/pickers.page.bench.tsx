import "@/platform/testing/bridge";
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { beforeAll, test, vi } from "vitest";
import { enter, list } from "@/core/im/testing/account";
import * as departments from "@/core/members/depts-store";
import { membersStore } from "@/core/members/members-store";
import { setDebugLogLevel } from "@/utils/debug";
import { MemberSelectDialog } from "@/views/common/member-select-dialog";
import MembersSelectDialog from "@/views/common/members-select-dialog";
import "@/style/index.css";
import { compare } from "./ratio";

vi.mock("@/core/members/depts-store", { spy: true });
setDebugLogLevel(0);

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
  await new Promise<void>((resolve) => {
    const observer = new MutationObserver(() => {
      if (!holder.querySelector(lastRow)?.getBoundingClientRect().height) return;
      observer.disconnect();
      resolve();
    });
    observer.observe(holder, { childList: true, subtree: true });
  });
  root.unmount();
  holder.remove();
}

test("choosing one of the members of a large group", async () => {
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
  return Array.from({ length: width }, (_, place) => {
    const own = id * 100 + place;
    return { id: own, name: `Department ${own}`, children: createDepts(below, own) };
  });
}

test("choosing several people in a company of many departments", async () => {
  vi.mocked(departments.fetchMembersListOfDept).mockResolvedValue({
    data: peopleIDs(100),
    pager: { recTotal: 50_000 },
  } as never);
  const fetchTree = vi.spyOn(departments.deptsStore, "fetchDeptsTree");
  const openWith = (widths: readonly number[]) => {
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
