import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { enter, leave } from "@/core/im/testing/account";
import * as depts from "@/core/members/depts-store";
import { membersStore } from "@/core/members/members-store";
import { setDebugLogLevel } from "@/utils/debug";
import ContactsView from ".";

vi.mock("@/core/members/depts-store", { spy: true });
setDebugLogLevel(0);

/** Requests by department. They wait until the test answers them. */
const answers = new Map<number | string, (ids: readonly number[], total?: number) => void>();

beforeEach(async () => {
  await enter();
  membersStore.store([10, 11, 12].map((id) => ({ id, account: `p${id}`, realname: `P ${id}` })));
  vi.mocked(depts.fetchMembersListOfDept).mockImplementation(
    (dept) =>
      new Promise((resolve) => {
        answers.set(dept, (data, recTotal = data.length) => resolve({ data, pager: { recTotal } }));
      }),
  );
});
afterEach(async () => {
  answers.clear();
  vi.resetAllMocks();
  await leave();
});

const names = () =>
  [...stage.querySelectorAll(".app-list-item .title")].map(({ textContent }) => textContent);

test("late results for another department are ignored", async () => {
  draw(<ContactsView deptID="1" />);
  await vi.waitFor(() => expect(answers.has(1)).toBe(true));
  draw(<ContactsView deptID="2" />);
  await vi.waitFor(() => expect(answers.has(2)).toBe(true));
  answers.get(2)?.([11]);
  await vi.waitFor(() => expect(names()).toEqual(["P 11"]));
  answers.get(1)?.([10]);
  draw(<ContactsView deptID="3" />);
  expect(names()).toEqual([]);
  await vi.waitFor(() => expect(answers.has(3)).toBe(true));
  answers.get(3)?.([12]);
  await vi.waitFor(() => expect(names()).toEqual(["P 12"]));
});

test("late results of a cancelled search are ignored", async () => {
  let find = (_: readonly number[]): void => {};
  vi.spyOn(membersStore, "searchFromRemote").mockReturnValue(
    new Promise<never>((resolve) => {
      find = (ids) =>
        resolve({ list: ids.map((id) => ({ id })), pager: { recTotal: ids.length } } as never);
    }),
  );
  draw(<ContactsView deptID="root" />);
  await vi.waitFor(() => expect(answers.has(0)).toBe(true));
  answers.get(0)?.([10, 11]);
  await vi.waitFor(() => expect(names()).toHaveLength(2));
  const field = page.getByRole("textbox").or(page.getByRole("searchbox"));
  await userEvent.fill(field, "p 12");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(membersStore.searchFromRemote).toHaveBeenCalled());
  answers.clear();
  await userEvent.fill(field, "");
  await userEvent.keyboard("{Enter}");
  await vi.waitFor(() => expect(answers.has(0)).toBe(true));
  find([12]);
  answers.get(0)?.([10, 11]);
  await vi.waitFor(() => expect(names()).toEqual(["P 10", "P 11"]));
});
