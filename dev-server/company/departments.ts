import type { Department } from "./types";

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

export const DEPARTMENTS: Readonly<Record<string, Department>> = {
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

export const departmentIds: readonly number[] = Object.keys(DEPARTMENTS).map(Number);

/** Ids of a department and of all below it. */
export function departmentsBelow(id: number): ReadonlySet<number> {
  const found = new Set([id]);
  for (let size = 0; size !== found.size; ) {
    size = found.size;
    for (const [key, { parent }] of Object.entries(DEPARTMENTS)) {
      if (found.has(parent)) found.add(Number(key));
    }
  }
  return found;
}
