import { isRecord } from "@/utils/is-record";

/** A department with the fields that the server sends, and its position in the tree. */
export interface Dept {
  readonly id: number;
  readonly name?: string;
  /** Missing for top departments. */
  readonly parent?: number;
  readonly order?: number;
  /** Missing if there are none. */
  children?: Dept[];
  /** Ids of all departments above this one. Missing for top departments. */
  parentsSet?: ReadonlySet<number>;
  readonly [field: string]: unknown;
}

const parentOf = (depts: ReadonlyMap<number, Dept>, { parent }: Dept): Dept | undefined =>
  parent === undefined ? undefined : depts.get(parent);

/**
 * Finds departments that are below themselves, which can only be caused by wrong data on the
 * server.
 */
function findCircles(depts: ReadonlyMap<number, Dept>): ReadonlySet<Dept> {
  const inCircle = new Set<Dept>();
  const settled = new Set<Dept>();
  for (const start of depts.values()) {
    const path = new Set<Dept>();
    let dept: Dept | undefined = start;
    while (dept && !settled.has(dept) && !path.has(dept)) {
      path.add(dept);
      dept = parentOf(depts, dept);
    }
    if (dept && path.has(dept)) {
      const way = [...path];
      for (const member of way.slice(way.indexOf(dept))) inCircle.add(member);
    }
    for (const visited of path) settled.add(visited);
  }
  return inCircle;
}

/**
 * Returns the linked departments by id. A department that is below itself becomes a top department.
 */
export function buildDepts(data: unknown): Map<number, Dept> {
  const depts = new Map<number, Dept>();
  for (const [key, value] of Object.entries(Object(data))) {
    const id = Number.parseInt(key, 10);
    if (Number.isNaN(id) || !isRecord(value)) continue;
    const { parent, ...fields } = value;
    depts.set(id, { ...fields, id, ...(Number(parent) && { parent: Number(parent) }) });
  }
  const circles = findCircles(depts);
  const linkedParentOf = (dept: Dept): Dept | undefined =>
    circles.has(dept) ? undefined : parentOf(depts, dept);
  for (const dept of depts.values()) {
    const parent = linkedParentOf(dept);
    if (!parent) continue;
    parent.children ??= [];
    parent.children.push(dept);
    const above = new Set<number>();
    for (let next: Dept | undefined = parent; next; next = linkedParentOf(next)) above.add(next.id);
    dept.parentsSet = above;
  }
  return depts;
}

/** Sorts by the server's order, then by id. */
export const deptsSorter = (first: Dept, second: Dept): number =>
  Number(first.order ?? 0) - Number(second.order ?? 0) || first.id - second.id;

/** Sorts the departments and their descendants in place. */
export function deptsDeepSort(depts: Dept[]): Dept[] {
  for (const { children } of depts) if (children) deptsDeepSort(children);
  return depts.sort(deptsSorter);
}
