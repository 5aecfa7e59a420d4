/** State of the shown page of a department's members or search results. */

export interface MembersQuestion {
  /** 0 for the whole company. */
  readonly deptID: number;
  readonly search: string;
}

export interface MembersPage extends MembersQuestion {
  readonly page: number;
  readonly ids: readonly number[];
  /** Number of members on all pages. */
  readonly total: number;
  readonly isLoading: boolean;
  readonly error?: unknown;
}

const NOBODY: readonly number[] = [];

export const turnTo = (last: MembersPage, page: number): MembersPage => {
  const { error: _, ...kept } = last;
  return { ...kept, page, ids: NOBODY, isLoading: true };
};

export const isSameQuestion = (a: MembersQuestion, b: MembersQuestion): boolean =>
  a.deptID === b.deptID && a.search === b.search;

/**
 * Applies a new query. The current page is kept if the same search continues in another department.
 */
export const ask = (last: MembersPage, question: MembersQuestion): MembersPage => ({
  ...turnTo(last, question.search && question.search === last.search ? last.page : 1),
  ...question,
});

/**
 * Applies a result. If the page doesn't exist, for example in a smaller department, the last page
 * is loaded.
 */
export function takeAnswer(
  last: MembersPage,
  { ids, total }: Pick<MembersPage, "ids" | "total">,
  recPerPage: number,
): MembersPage {
  const end = Math.max(1, Math.ceil(total / recPerPage));
  return last.page > end
    ? { ...turnTo(last, end), total }
    : { ...last, ids, total, isLoading: false };
}
