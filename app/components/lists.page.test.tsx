import { draw, stage } from "@tests/stage";
import { flushSync } from "react-dom";
import { beforeAll, expect, test, vi } from "vitest";
import { initLang } from "@/core/lang";
import GroupList, { type GroupListProps } from "./group-list";
import GrowingList from "./growing-list";
import Pager, { type PagerProps } from "./pager";

beforeAll(() => initLang());

const click = (selector: string) =>
  flushSync(() => stage.querySelector<HTMLElement>(selector)?.click());
const titles = () => [...stage.querySelectorAll(".title")].map((title) => title.textContent);

interface Person {
  id: number;
  title: string;
}
const people = (count: number, from = 0): Person[] =>
  Array.from({ length: count }, (_, index) => ({ id: from + index, title: `P${from + index}` }));

const Groups = (props: GroupListProps<Person>) => <GroupList<Person> {...props} />;

test("a group shows its entries page by page, and only renders new ones", () => {
  const itemCreator = vi.fn((person: Person) => <i key={person.id}>{person.title}</i>);
  draw(
    <Groups
      group={{ root: true, list: people(45) }}
      hideEmptyGroup={false}
      itemCreator={itemCreator}
      showMoreText="{0} more"
    />,
  );
  const state = () => [stage.querySelectorAll("i:not(.icon)").length, titles()[0]];
  expect(state()).toEqual([20, "25 more"]);
  click(".muted");
  expect(state()).toEqual([40, "5 more"]);
  click(".muted");
  expect(state()).toEqual([45, undefined]);
  expect(itemCreator).toHaveBeenCalledTimes(45);
});

test("groups stay expanded when they are moved", () => {
  const [first, second, empty] = [
    { id: 1, title: "First", list: people(1, 1) },
    { id: 2, title: "Second", list: people(1, 2), expand: false },
    { id: 3, title: "Empty", list: [] },
  ];
  const show = (list: object[], props = {}) =>
    draw(<Groups group={{ root: true, list: list as [] }} {...props} />);
  const all = { hideEmptyGroup: false };
  show([first, second, empty], all);
  expect(titles()).toEqual(["First", "P1", "Second", "Empty"]);
  click("header > .title");
  show([second, first], all);
  expect(titles()).toEqual(["Second", "First"]);
  click("header > .title");
  show([second, first], { ...all, forceCollapse: true });
  expect(titles()).toEqual(["Second", "First"]);
  show([second, first], all);
  expect(titles()).toEqual(["Second", "P2", "First"]);
  // By default, only groups with entries are shown, and no single items.
  show([second, first, empty, people(1)[0] as Person]);
  expect(titles()).toEqual(["Second", "First"]);
});

test("a growing list reports its progress and follows a changed count", () => {
  const show = (count: number) =>
    draw(
      <GrowingList
        count={count}
        itemRender={(index) => <b>{index}</b>}
        loadMoreText="{loadedCount}/{totalCount}"
      />,
    );
  const state = () => [stage.querySelectorAll("b").length, stage.querySelector("a")?.textContent];
  show(50);
  expect(state()).toEqual([20, "20/50"]);
  click("a");
  expect(state()).toEqual([40, "40/50"]);
  show(30);
  expect(state()).toEqual([30, undefined]);
  show(60);
  click("a");
  expect(state()).toEqual([60, undefined]);
});

test.each<[string, PagerProps, string, number[]]>([
  ["the first of three", { recTotal: 45 }, "1 / 3", [2]],
  ["the last of three", { recTotal: 45, page: 3 }, "3 / 3", [2]],
  ["five pages", { pageTotal: 5, recTotal: 1, page: 2 }, "2 / 5", [1, 3]],
  ["six pages", { pageTotal: 6, recTotal: 1, page: 2 }, "2 / 6", [1, 1, 3, 6]],
  [
    "six pages, counted from the right",
    { pageTotal: 6, recTotal: 1, page: 2, reversed: true },
    "5 / 6",
    [6, 3, 1, 1],
  ],
  ["nothing", {}, "", []],
])("pager: %s", (_, props, number, targets) => {
  const onPageChange = vi.fn();
  draw(<Pager {...props} onPageChange={onPageChange} />);
  for (const button of stage.querySelectorAll("button")) button.click();
  expect(stage.textContent).toBe(number);
  expect(onPageChange.mock.calls.flat()).toEqual(targets);
});
