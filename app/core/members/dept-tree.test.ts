import { expect, test } from "vitest";
import { buildDepts, type Dept, deptsDeepSort } from "./dept-tree";

type Tree = (number | [number, Tree])[];

const treeOf = (depts: readonly Dept[]): Tree =>
  depts.map(({ id, children }) => (children ? [id, treeOf(children)] : id));

test.each<[string, Record<string, unknown>, Tree]>([
  [
    "children in their order",
    { 1: { parent: 0 }, 2: { parent: 1, order: 2 }, 3: { parent: 1, order: 1 } },
    [[1, [3, 2]]],
  ],
  [
    "equal and missing orders",
    { 3: {}, 2: { order: 0 }, 1: { order: 1 }, 4: { order: -1 } },
    [4, 2, 3, 1],
  ],
  ["an unknown parent", { 1: { parent: 9 } }, [1]],
  ["parents as texts", { 1: {}, 2: { parent: "1" } }, [[1, [2]]]],
  ["a department below itself", { 1: { parent: 1 }, 2: { parent: 1 } }, [[1, [2]]]],
  [
    "a circle with a tail",
    { 1: { parent: 3 }, 2: { parent: 1 }, 3: { parent: 2 }, 4: { parent: 2 }, 5: { parent: 4 } },
    [1, [2, [[4, [5]]]], 3],
  ],
  ["rubbish", { 1: null, x: {}, 2: { name: "A" } }, [2]],
])("the tree of %s", (_, data, tree) => {
  const depts = [...buildDepts(data).values()];
  const top = depts.filter(({ parentsSet }) => !parentsSet);
  expect(treeOf(deptsDeepSort(top))).toEqual(tree);
});

test("each department contains all departments above it", () => {
  const depts = buildDepts({ 1: { parent: 0 }, 2: { parent: 1 }, 3: { parent: 2 } });
  expect(depts.get(3)?.parentsSet).toEqual(new Set([1, 2]));
  expect(depts.get(1)).toEqual({ id: 1, children: [depts.get(2)] });
});
