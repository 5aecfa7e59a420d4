import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import * as deptsStore from "@/core/members/depts-store";
import { membersStore } from "@/core/members/members-store";
import { createUser, emitUserLoginEvent } from "@/core/profile";
import { Member } from "@/core/profile/member";
import MembersSelectDialog from ".";
import MembersSelect from "./members-select";

vi.mock("@/core/members/depts-store", { spy: true });
afterEach(() => vi.restoreAllMocks());

const toMember = (id: number) => new Member({ id, account: `m${id}`, realname: `M ${id}` });

test("the caller is notified once during a search", async () => {
  const offered = { data: [7], pager: { recTotal: 1 } };
  vi.mocked(deptsStore.fetchMembersListOfDept).mockResolvedValue(offered as never);
  let answer = (_: object): void => {};
  vi.spyOn(membersStore, "searchFromRemote").mockReturnValue(
    new Promise((resolve) => {
      answer = resolve as never;
    }),
  );
  membersStore.store([toMember(7), toMember(8)]);
  const tell = vi.fn();
  function Picker({ search }: { search: string }) {
    const [, setShown] = useState<readonly number[]>([]);
    const follow = (ids: readonly number[]) => {
      tell(ids);
      setShown(ids);
    };
    const rest = { selections: [], onClickMember: () => {}, onMembersChange: follow };
    return <MembersSelect searchValue={search} {...rest} />;
  }
  draw(<Picker search="" />);
  await vi.waitFor(() => expect(tell).toHaveBeenLastCalledWith([7]));
  tell.mockClear();

  draw(<Picker search="m 8" />);
  await vi.waitFor(() => expect(tell).toHaveBeenCalled());
  draw(<Picker search="m 8" />);
  expect(tell.mock.calls).toEqual([[[]]]);
  answer(Object.assign([toMember(8)], { list: [toMember(8)], pager: { recTotal: 1 } }));
  await vi.waitFor(() => expect(stage.textContent).toContain("M 8"));
  await vi.waitFor(() => expect(tell.mock.calls).toEqual([[[]], [[8]]]));
});

test("pressing Enter before the results arrive selects the first one", async () => {
  vi.mocked(deptsStore.fetchMembersListOfDept).mockResolvedValue({ data: [7] } as never);
  let answer = (): void => {};
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  vi.spyOn(membersStore, "searchFromRemote").mockImplementation(async () => {
    await isAnswered;
    const list = [toMember(8), toMember(80)];
    return Object.assign([], { list, pager: { recTotal: 2 } }) as never;
  });
  membersStore.store([7, 8, 80].map(toMember));
  draw(<MembersSelectDialog scopes={["depts"]} />);
  await vi.waitFor(() => expect(stage.textContent).toContain("M 7"));
  await userEvent.fill(page.getByRole("searchbox").or(page.getByRole("textbox")), "m 8");
  await userEvent.keyboard("{Enter}");
  answer();
  const chosen = () => stage.querySelector("section:last-child .list")?.textContent;
  await vi.waitFor(() => expect(chosen()).toContain("M 8"));
  expect(chosen()).not.toContain("M 7");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(stage.textContent).toContain("(1)"));

  // The first Escape clears the search. Only the next one closes the dialog.
  await userEvent.keyboard("{Escape}");
  await vi.waitFor(() => expect(stage.textContent).toContain("M 7"));
  expect(chosen()).toContain("M 8");
});

test("pressing Enter just when the search begins doesn't select one of the earlier members", async () => {
  vi.mocked(deptsStore.fetchMembersListOfDept).mockResolvedValue({ data: [7] } as never);
  const found = Object.assign([], { list: [toMember(8)], pager: { recTotal: 1 } });
  vi.spyOn(membersStore, "searchFromRemote").mockResolvedValue(found as never);
  membersStore.store([7, 8].map(toMember));
  draw(<MembersSelectDialog scopes={["depts"]} />);
  await vi.waitFor(() => expect(stage.textContent).toContain("M 7"));
  const field = page.getByRole("searchbox").or(page.getByRole("textbox"));
  const list = stage.querySelector(".app-members-select")?.parentElement as Element;
  const isCleared = new Promise<void>((resolve) => {
    new MutationObserver((_, observer) => {
      observer.disconnect();
      const press = { key: "Enter", bubbles: true, cancelable: true };
      field.element().dispatchEvent(new KeyboardEvent("keydown", press));
      resolve();
    }).observe(list, { childList: true, subtree: true });
  });
  await userEvent.fill(field, "m 8");
  await isCleared;
  const chosen = () => stage.querySelector("section:last-child .list")?.textContent;
  await vi.waitFor(() => expect(chosen()).toMatch(/\d/));
  expect(chosen()).toContain("M 8");
});

test("members that couldn't be loaded while offline appear after the reconnect", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const ask = vi.mocked(deptsStore.fetchMembersListOfDept).mockRejectedValue(new Error("offline"));
  const tree = vi.spyOn(deptsStore.deptsStore, "fetchDeptsTree").mockRejectedValue("offline");
  membersStore.store([toMember(7)]);
  draw(<MembersSelectDialog scopes={["depts"]} />);
  await vi.waitFor(() => expect(stage.querySelector(".spinner")).toBeNull());
  ask.mockResolvedValue({ data: [7], pager: { recTotal: 1 } });
  tree.mockResolvedValue([{ id: 3, name: "Design" }]);
  await vi.waitFor(() => {
    emitUserLoginEvent("reconnect", createUser({ server: "a.b", account: "mia" }));
    expect(stage.textContent).toContain("M 7");
    expect(stage.textContent).toContain("Design");
  });
});

test("all members of a large group can be selected, although only the first ones are rendered", async () => {
  const ids = Array.from({ length: 3000 }, (_, index) => index + 1);
  const offered = { data: ids, pager: { recTotal: ids.length } };
  vi.mocked(deptsStore.fetchMembersListOfDept).mockResolvedValue(offered);
  membersStore.store(ids.map(toMember));
  draw(<MembersSelectDialog scopes={["depts"]} />);
  await vi.waitFor(() => expect(stage.textContent).toContain("M 7"));
  await userEvent.click(stage.querySelector(".app-members-select-tools input") as Element);
  await vi.waitFor(() => expect(stage.textContent).toContain("(3000)"));
  expect(stage.querySelectorAll(".app-member-list-item").length).toBeLessThan(1000);
  // Each list is a single tab stop, so that the buttons can be reached with the keyboard.
  expect(stage.querySelectorAll('.app-member-list-item[tabindex="0"]')).toHaveLength(2);
});
