import { expect, test } from "vitest";
import { ask, type MembersPage, takeAnswer, turnTo } from "./members-page";

const START: MembersPage = { deptID: 0, search: "", page: 1, ids: [], total: 0, isLoading: true };
const SIZE = 50;
const people = (total: number, ids: readonly number[] = []) => ({ total, ids });

test("another department starts at its first page, but a search keeps its page", () => {
  const third = takeAnswer(turnTo(START, 3), people(200, [7]), SIZE);
  expect(third).toMatchObject({ page: 3, ids: [7], isLoading: false });
  expect(ask(third, { deptID: 5, search: "" })).toMatchObject({
    page: 1,
    ids: [],
    isLoading: true,
  });

  const found = takeAnswer(turnTo({ ...START, search: "li" }, 3), people(200, [7]), SIZE);
  expect(ask(found, { deptID: 5, search: "li" })).toMatchObject({ deptID: 5, page: 3 });
  expect(ask(found, { deptID: 0, search: "lin" })).toMatchObject({ search: "lin", page: 1 });
});

test.each([
  ["the department has become smaller", 60, 2],
  ["the department has become empty", 0, 1],
])("if a page doesn't exist any more, the last one is loaded: %s", (_, total, last) => {
  const answered = takeAnswer(turnTo(START, 3), people(total), SIZE);
  expect(answered).toMatchObject({ page: last, isLoading: true });
  expect(takeAnswer(answered, people(total, [9]), SIZE).isLoading).toBe(false);
});
