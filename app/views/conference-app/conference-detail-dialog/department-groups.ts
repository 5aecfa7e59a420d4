/** Groups people by department. Those without one are last. */

export interface DepartmentMember {
  readonly id: number;
  readonly dept?: number | string | undefined;
  readonly role?: string | undefined;
}

export interface DepartmentGroup<Person> {
  /** 0 for people without a department. */
  readonly dept: number;
  readonly members: readonly Person[];
}

export function groupByDepartment<Person extends DepartmentMember>(
  people: readonly Person[],
): readonly DepartmentGroup<Person>[] {
  const groups = new Map<number, Person[]>();
  for (const person of people) {
    const dept = Number(person.dept) || 0;
    groups.set(dept, [...(groups.get(dept) ?? []), person]);
  }
  const all = Array.from(groups, ([dept, members]) => ({ dept, members }));
  return [...all.filter(({ dept }) => dept !== 0), ...all.filter(({ dept }) => dept === 0)];
}
