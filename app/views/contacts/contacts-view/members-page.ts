/** Which page of a department's people, or of those whom a search names there, is shown. */

export interface MembersQuestion {
  /** 0 for the whole company. */
  readonly deptID: number;
  readonly search: string;
}

export interface MembersPage extends MembersQuestion {
  readonly page: number;
  readonly ids: readonly number[];
  /** On all pages together. */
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

/** A search goes on in another department on the page that it has come to. */
export const ask = (last: MembersPage, question: MembersQuestion): MembersPage => ({
  ...turnTo(last, question.search && question.search === last.search ? last.page : 1),
  ...question,
});

/** A page that lies behind the end, as in a smaller department, makes way for the last one. */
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
