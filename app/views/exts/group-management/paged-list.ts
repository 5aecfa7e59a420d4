/** A list that the server searches, sorts and divides into pages, as the user sees it. */
import { showToast } from "@/components/messager";
import type { ListPage, ListQuery } from "@/core/im/im-server/group-administration";
import { lang } from "@/core/lang";
import { briefForLog } from "@/utils/log-brief";
import { QuietTimer } from "@/utils/quiet-timer";

export const PAGE_SIZE = 10;

export interface ListPager {
  /** Starts at 1. */
  readonly pageID: number;
  readonly recPerPage: number;
  readonly recTotal: number;
  readonly pageTotal: number;
}

export interface ListState<Row> {
  readonly pager: ListPager;
  readonly search: string;
  /** Column and direction, such as "name_asc". */
  readonly sort: string;
  /** Undefined until the first page is loaded, and after a search has failed. */
  readonly rows: readonly Row[] | undefined;
  /** Reason why there are no rows. */
  readonly error: unknown;
  /** The user waits for other rows. Updates in the background don't set this. */
  readonly isLoading: boolean;
}

interface Options<Row> {
  readonly fetch: (query: ListQuery) => Promise<ListPage<Row>>;
  readonly defaultSort: string;
  /** Expected number of rows. */
  readonly recTotal?: number;
}

/** Several changes within a short time cause a single request. */
const REFRESH = { pause: 100, longestWait: 1000 };

export const countPages = (recTotal: number): number => Math.ceil(recTotal / PAGE_SIZE);

const createPager = (pageID: number, recTotal: number): ListPager => ({
  pageID,
  recPerPage: PAGE_SIZE,
  recTotal,
  pageTotal: countPages(recTotal),
});

const queryOf = <Row>({ pager, search, sort }: ListState<Row>): ListQuery => ({
  pageID: pager.pageID,
  recPerPage: PAGE_SIZE,
  search,
  sort,
});

/** Returns the handler of the pager. */
export const handlePageChange =
  (pager: ListPager, setPager: (pager: ListPager) => void) =>
  (pageID: number): void =>
    setPager({ ...pager, pageID });

/** Returns the handler of the search field. */
export const handleSearchChange =
  (setSearch: (search: string) => void) =>
  (search: string): void =>
    setSearch(search.trim());

export class PagedList<Row> {
  /** The state that the rows belong to. The user returns to it if a request fails. */
  private shown: ListState<Row>;
  private state: ListState<Row>;
  private readonly listeners = new Set<() => void>();
  /** Number of the latest request. Replies to earlier ones are ignored. */
  private latest = 0;
  private isBusy = false;
  /** The list has changed on the server since the running request was sent. */
  private isOutdated = false;
  private readonly refreshTimer = new QuietTimer(() => this.update(), REFRESH);

  constructor(private readonly options: Options<Row>) {
    const { defaultSort, recTotal = 0 } = options;
    this.shown = {
      pager: createPager(1, recTotal),
      search: "",
      sort: defaultSort,
      rows: undefined,
      error: undefined,
      isLoading: false,
    };
    this.state = { ...this.shown, isLoading: true };
  }

  readonly getState = (): ListState<Row> => this.state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  /** Loads the list, or updates the rows if there are any. Called whenever the list is shown. */
  open(): void {
    if (this.shown.rows || this.isBusy) this.update();
    else this.reload();
  }

  stop(): void {
    this.refreshTimer.cancel();
    this.latest += 1;
    this.isBusy = false;
    this.isOutdated = false;
    this.show(this.shown);
  }

  readonly setPager = ({ pageID }: ListPager): void =>
    this.ask({ pager: createPager(pageID, this.state.pager.recTotal) });

  readonly setSearch = (search: string): void => {
    if (search === this.state.search) return;
    // The number of results isn't known yet.
    this.ask({ search, sort: this.options.defaultSort, pager: createPager(1, 0) });
  };

  /** Sorts by a column, or reverses the order if the list is already sorted by it. */
  readonly sortBy = (column: string): void => {
    const direction = this.state.sort === `${column}_asc` ? "desc" : "asc";
    this.ask({ sort: `${column}_${direction}` });
  };

  readonly reload = (): void => this.ask({});

  /** Updates the rows soon, without hiding them. */
  readonly refresh = (): void => this.refreshTimer.restart();

  private show(state: ListState<Row>): void {
    this.state = state;
    for (const listener of this.listeners) listener();
  }

  private ask(changes: Partial<ListState<Row>>): void {
    this.show({ ...this.state, ...changes, isLoading: true });
    void this.load();
  }

  private update(): void {
    if (this.isBusy) this.isOutdated = true;
    else void this.load();
  }

  /** Loads the rows for the current state. */
  private async load(): Promise<void> {
    this.latest += 1;
    const turn = this.latest;
    this.isBusy = true;
    this.isOutdated = false;
    try {
      const page = await this.fetchPage(queryOf(this.state));
      if (turn !== this.latest) return;
      const { rows, recTotal, pageID } = page;
      const pager = createPager(pageID, recTotal);
      this.shown = { ...this.state, pager, rows, error: undefined, isLoading: false };
    } catch (error) {
      if (turn !== this.latest) return;
      console.warn("A page of a list could not be loaded.", briefForLog(error));
      this.handleFailure(error);
    }
    this.isBusy = false;
    this.show(this.shown);
    if (this.isOutdated) this.refresh();
  }

  /** If the last page has become empty, returns the one before it. */
  private async fetchPage(query: ListQuery): Promise<ListPage<Row> & { readonly pageID: number }> {
    const { pageID } = query;
    const page = await this.options.fetch(query);
    const last = Math.max(1, countPages(page.recTotal));
    if (page.rows.length > 0 || pageID <= last) return { ...page, pageID };
    return this.fetchPage({ ...query, pageID: last });
  }

  private handleFailure(error: unknown): void {
    const { search, isLoading } = this.state;
    if (!isLoading) return;
    if (this.shown.rows && this.shown.search === search) {
      showToast(lang.error(error), { type: "danger", autoHide: true });
      return;
    }
    // The previous rows don't match the text in the search field, so the reason takes their place.
    this.shown = { ...this.state, rows: undefined, error, isLoading: false };
  }
}
