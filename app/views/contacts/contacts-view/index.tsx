import {
  type HTMLAttributes,
  type KeyboardEvent,
  useCallback,
  useEffect,
  useRef,
  useState,
} from "react";
import { isComposing } from "@/components/keys";
import Pager from "@/components/pager";
import replaceable from "@/components/replaceable";
import SearchControl from "@/components/search-control";
import Spinner from "@/components/spinner";
import { classes } from "@/utils/html-helper";
import { PERF_MARK } from "@/utils/perf";
import EmptyNote from "@/views/common/empty-note";
import { moveBetween } from "@/views/common/row-keys";
import useLang from "@/views/common/use-lang";
import useDept from "@/views/common/use-member/use-dept";
import ContactRow from "./contact-row";
import useMembersPage from "./use-members-page";

export interface ContactsViewProps extends HTMLAttributes<HTMLDivElement> {
  /** "root" for all members. */
  deptID: string;
  recPerPage?: number;
  defaultPage?: number;
}

const SEARCH_DELAY = 500;

const moveBetweenRows = moveBetween(".item");

/** Search text of the current visit. The field is cleared when the view is shown again. */
function useSearch() {
  const [visit, setVisit] = useState(0);
  const [typed, setTyped] = useState({ visit, text: "" });
  useEffect(() => () => setVisit((count) => count + 1), []);
  const search = useCallback((text: string) => setTyped({ visit, text }), [visit]);
  return { visit, text: typed.visit === visit ? typed.text : "", search };
}

/** Members of a department, with a search field. */
function ContactsView({
  deptID,
  recPerPage = 50,
  defaultPage = 1,
  className,
  ...rest
}: ContactsViewProps) {
  const [lang] = useLang();
  const { visit, text, search } = useSearch();
  const question = { deptID: Number(deptID) || 0, search: text };
  const dept = useDept(question.deptID || null);
  const { page, ids, total, isLoading, error, turn, reload } = useMembersPage(
    question,
    recPerPage,
    defaultPage,
  );
  const list = useRef<HTMLDivElement>(null);
  useEffect(() => {
    PERF_MARK(
      "switchToContactsMembersEnd",
      "switchToContactsMembersBegin",
      "switchToContactsMembersTime",
    );
  }, []);
  /** Enter searches without the delay. ArrowDown moves the focus to the results. */
  const pressKey = (event: KeyboardEvent<HTMLInputElement>): void => {
    if (isComposing(event)) return;
    if (event.key === "Enter") search(event.currentTarget.value);
    if (event.key !== "ArrowDown") return;
    event.preventDefault();
    list.current?.querySelector("a")?.focus();
  };
  return (
    <section {...rest} className={classes("app-contacts-view column", className)}>
      <header className="app-contacts-header user-app-dragable">
        <strong className="title x-text-ellipsis">
          {question.deptID === 0 ? lang.string("contacts.members.all") : dept?.name}
        </strong>
        {isLoading && <Spinner iconSize={18} />}
        <div className="app-contacts-tools">
          <SearchControl
            key={visit}
            placeholder={lang.string("common.search")}
            changeDelay={SEARCH_DELAY}
            onSearchChange={search}
            inputProps={{ onKeyDown: pressKey }}
          />
          <Pager
            page={page}
            recTotal={total}
            recPerPage={recPerPage}
            showFirstLast
            onPageChange={turn}
          />
        </div>
      </header>
      {!isLoading && ids.length === 0 ? (
        <EmptyNote error={error} reload={reload} />
      ) : (
        // biome-ignore lint/a11y/noStaticElementInteractions: its rows are links
        <div ref={list} className="list scrollbar-hover -flex-auto" onKeyDown={moveBetweenRows}>
          {ids.map((id, place) => (
            <ContactRow key={id} memberID={id} tabIndex={place === 0 ? 0 : -1} />
          ))}
        </div>
      )}
    </section>
  );
}

export default replaceable("views/contacts/ContactsView", ContactsView);
