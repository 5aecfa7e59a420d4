import { useEffect, useState } from "react";
import { fetchMembersPage } from "@/views/common/members-select-dialog/use-offered-members";
import useReconnect from "@/views/common/use-reconnect";
import {
  ask,
  isSameQuestion,
  type MembersPage,
  type MembersQuestion,
  takeAnswer,
  turnTo,
} from "./members-page";

interface Pages extends MembersPage {
  turn(page: number): void;
  reload(): void;
}

/** Loads pages from the server. Results of earlier queries are ignored. */
export default function useMembersPage(
  question: MembersQuestion,
  recPerPage: number,
  firstPage: number,
): Pages {
  const [held, setHeld] = useState<MembersPage>(() => ({
    ...question,
    page: firstPage,
    ids: [],
    total: 0,
    isLoading: true,
  }));
  const shown = isSameQuestion(held, question) ? held : ask(held, question);
  if (shown !== held) setHeld(shown);
  useEffect(() => {
    if (!shown.isLoading) return;
    const { deptID, search, page } = shown;
    const take = (change: (last: MembersPage) => MembersPage): void =>
      setHeld((last) => (last === shown ? change(last) : last));
    const where = { cgid: "", deptID, searchValue: search, excludes: [], recPerPage };
    fetchMembersPage(where, page, 0).then(
      (answer) => take((last) => takeAnswer(last, answer, recPerPage)),
      (error: unknown) => {
        console.warn("Search members from server error", error);
        take((last) => ({ ...last, total: 0, isLoading: false, error }));
      },
    );
  }, [shown, recPerPage]);
  const turn = (page: number): void => setHeld((last) => turnTo(last, page));
  const reload = (): void => turn(shown.page);
  // Reload after a reconnect, because pending requests are lost with the connection.
  useReconnect(shown.ids.length === 0, reload);
  return { ...shown, turn, reload };
}
