/*
 * Provides the department tree of the company and places generated people in it. A small company
 * has just the prepared departments; a large one also gets fixed extra ones and four generated
 * levels below the branches, sized by the number of people. The tree is built once in the
 * constructor and read afterwards. Ids grow from parent to child, and the search for everything
 * below a department depends on that.
 */
import { mix, pick } from "./seed";
import type { Department } from "./types";

/**
 * The keys are the values of `role` in the people list and for generated people.
 */
export const ROLES: Readonly<Record<string, string>> = {
  top: "管理层",
  dev: "开发工程师",
  qa: "测试工程师",
  pm: "产品经理",
  design: "设计师",
  ops: "运维工程师",
  sales: "销售经理",
  hr: "人力资源",
  support: "Customer support",
};

/**
 * People in the list refer to these ids, and they exist in companies of both sizes.
 */
const PREPARED: Readonly<Record<string, Department>> = {
  1: { name: "总裁办", parent: 0, order: 1 },
  2: { name: "研发中心", parent: 0, order: 2 },
  3: { name: "客户端组", parent: 2, order: 1 },
  4: { name: "服务端组", parent: 2, order: 2 },
  5: { name: "质量保障", parent: 2, order: 3 },
  6: { name: "产品与设计", parent: 0, order: 3 },
  7: { name: "产品", parent: 6, order: 1 },
  8: { name: "Design", parent: 6, order: 2 },
  9: { name: "市场与销售", parent: 0, order: 4 },
  10: { name: "Europe", parent: 9, order: 1 },
  11: { name: "日本支社", parent: 9, order: 2 },
  12: { name: "Văn phòng Hà Nội", parent: 9, order: 3 },
  13: { name: "人事行政", parent: 0, order: 5 },
  14: { name: "运维与安全", parent: 2, order: 4 },
};

/** Companies from this size on also have generated departments. */
const LARGE_COMPANY = 1000;
/**
 * Turns people into a number of departments: 1000 people give 40.
 */
const PEOPLE_PER_DEPARTMENT = 25;

/**
 * The generated ids start right after `PLANNED`, so these three stay the highest of the fixed ids.
 */
const BRANCHES = 15;
const SERVICE = 16;
const PLANNED = 17;
const GENERATED: Readonly<Record<string, Department>> = {
  [BRANCHES]: { name: "各地分支机构", parent: 0, order: 6 },
  [SERVICE]: { name: "客服中心", parent: 0, order: 7 },
  [PLANNED]: { name: "新业务（筹建中）", parent: 0, order: 8 },
};
/** Percentage of the generated people in the service centre. */
const SERVICE_SHARE = 6;

const CITIES = ["北京", "上海", "广州", "深圳", "杭州", "成都", "武汉", "西安", "南京", "苏州"];
const CITIES_ABROAD = ["Berlin", "Lisboa", "Osaka", "Singapore", "Toronto", "Hà Nội", "Dubai"];
const OFFICES = ["分公司", "研发中心", "仓储物流", "培训中心", "展厅", "办事处"];
const UNITS = ["技术部", "销售部", "行政部", "财务部", "Service", "运营部"];

interface Level {
  /** Share of all departments. */
  share: number;
  nameOf(place: number): string;
}

/** The levels below the branches. */
const LEVELS: readonly Level[] = [
  { share: 0.05, nameOf: officeName },
  { share: 0.15, nameOf: (place) => UNITS[place % UNITS.length] ?? "" },
  { share: 0.3, nameOf: (place) => `${(place % 4) + 1} 组` },
  { share: 0.5, nameOf: (place) => `${"ABCD"[place % 4]} 班` },
];

/**
 * 17 cities and 6 offices give 102 different names, for places 0 to 101. Place 20 is city 20 % 17
 * = 3 with office 1, "深圳 · 研发中心".
 */
function officeName(place: number): string {
  const cities = [...CITIES, ...CITIES_ABROAD];
  return `${cities[place % cities.length]} · ${OFFICES[Math.floor(place / cities.length)]}`;
}

/** The company's departments by id. Parents have smaller ids than their children. */
export class Departments {
  readonly all: Readonly<Record<string, Department>>;
  private readonly isLarge: boolean;
  private readonly staffed: readonly number[];

  constructor(people: number) {
    this.isLarge = people >= LARGE_COMPANY;
    this.all = this.isLarge
      ? { ...PREPARED, ...GENERATED, ...generateBranches(people / PEOPLE_PER_DEPARTMENT) }
      : PREPARED;
    const ids = Object.keys(this.all).map(Number);
    // Nobody is put into the planned department, so that there is one without people.
    this.staffed = ids.filter((id) => id !== PLANNED);
  }

  /** Chooses the department of a generated person. */
  ofGenerated(seed: number, person: number): number {
    // Small companies have no service centre, hence the check of the size. The remainders 0 to 5
    // out of 100 go there, and the general choice below can still pick it as well.
    if (this.isLarge && mix(seed, person, 10) % 100 < SERVICE_SHARE) return SERVICE;
    return pick(this.staffed, seed, person, 5);
  }

  /** Ids of a department and of all below it. */
  below(id: number): ReadonlySet<number> {
    const found = new Set([id]);
    // One pass is enough because integer keys are listed in ascending order, so a parent is found
    // before its children are looked at. For 2 this collects 3, 4, 5 and 14.
    for (const [key, { parent }] of Object.entries(this.all)) {
      if (found.has(parent)) found.add(Number(key));
    }
    return found;
  }
}

/**
 * For a count of 40 the levels get 2, 6, 12 and 20 departments with the ids 18 to 57. Large
 * companies have a count of at least 40, so no level is empty.
 */
function generateBranches(count: number): Record<string, Department> {
  const departments: Record<string, Department> = {};
  let next = PLANNED + 1;
  let parents = { first: BRANCHES, size: 1 };
  for (const { share, nameOf } of LEVELS) {
    const level = { first: next, size: Math.floor(count * share) };
    for (let place = 0; place < level.size; place++) {
      // Spreads the children evenly over the level above, in order. With 2 parents from id 18 and
      // 6 children, places 0 to 2 go to 18 and places 3 to 5 to 19.
      const parent = parents.first + Math.floor((place * parents.size) / level.size);
      departments[next++] = { name: nameOf(place), parent, order: place + 1 };
    }
    parents = level;
  }
  return departments;
}
