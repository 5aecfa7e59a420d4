import type { Departments } from "@dev-server/company/departments";
import type { Person } from "@dev-server/company/types";

export interface PeopleQuery {
  /** Words that must all occur in the names or the contact data. */
  text?: string;
  /** Department id; 0 for everybody. */
  dept: number;
  /** Leaves out the departments below. */
  onlyThisDept?: boolean;
  exclude: readonly number[];
  /** Only these people. */
  among?: readonly number[];
}

const STEP = 1000;
const DELETED = -1;

/** Finds people without creating their records, which would take a second in a large company. */
export class PeopleIndex {
  /** Department and search text by id. */
  private readonly depts = [DELETED];
  private readonly texts = [""];

  constructor(
    private readonly count: number,
    private readonly departments: Departments,
    private readonly personOf: (id: number) => Person | undefined,
  ) {}

  /** Fills the index in the background, so that the first search is quick, too. */
  prepare(): void {
    if (this.texts.length > this.count) return;
    this.fill(Math.min(this.count, this.texts.length + STEP));
    setImmediate(() => this.prepare());
  }

  update(id: number): void {
    if (id < this.texts.length) this.add(id);
  }

  find({ text = "", dept, onlyThisDept, exclude, among }: PeopleQuery): number[] {
    this.fill(this.count);
    const words = withoutAccents(text).split(/\s+/).filter(Boolean);
    const within = dept === 0 ? undefined : this.departments.below(dept);
    const wanted = among && new Set(among);
    const unwanted = new Set(exclude);
    const found: number[] = [];
    for (let id = 1; id <= this.count; id++) {
      const own = this.depts[id] ?? DELETED;
      if (own === DELETED || unwanted.has(id) || wanted?.has(id) === false) continue;
      if (onlyThisDept ? own !== dept : within?.has(own) === false) continue;
      if (words.every((word) => this.texts[id]?.includes(word))) found.push(id);
    }
    return found;
  }

  private fill(count: number): void {
    while (this.texts.length <= count) this.add(this.texts.length);
  }

  private add(id: number): void {
    const person = this.personOf(id);
    this.depts[id] = person && !person.deleted ? person.dept : DELETED;
    this.texts[id] = person ? searchText(person) : "";
  }
}

function searchText(person: Person): string {
  const { account, realname, realnames, email, phone, mobile } = person;
  const names = [account, realname, ...Object.values(realnames)];
  return withoutAccents([...names, email, phone, mobile].join("\n"));
}

/** Lets "huong" find "Hương", as databases do. */
const withoutAccents = (text: string): string =>
  text.normalize("NFD").replace(/\p{M}/gu, "").toLowerCase();
