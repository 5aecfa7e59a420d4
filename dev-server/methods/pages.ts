import { z } from "zod";

/** Clients send their last known totals, which are ignored. */
export const page = z.strictObject({
  pageID: z.int().min(1).default(1),
  recPerPage: z.int().min(1).max(1000).default(50),
  recTotal: z.int().optional(),
  pageTotal: z.int().optional(),
});

export type Page = z.output<typeof page>;

export function onePage<T>(rows: readonly T[], { pageID, recPerPage }: Page) {
  const from = (pageID - 1) * recPerPage;
  const pager = { pageID, recPerPage, recTotal: rows.length };
  return { data: rows.slice(from, from + recPerPage), pager };
}
