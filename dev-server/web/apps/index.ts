/** Apps of the company that are only web pages. */
import type { Person } from "@dev-server/company/types";
import type { Context } from "@dev-server/context";
import { visitProjects } from "@dev-server/web/projects";

/** Entries of the list of extensions. Apps with an `entryID` get their address at each visit. */
const APPS = [
  {
    name: "company-board",
    displayName: "今日看板",
    description: "News and numbers of the day",
    appType: "webView",
    logo: "mdi-view-dashboard",
    page: "board.html",
    entryID: 1,
  },
  {
    name: "kanvo-integrated",
    displayName: "Kanvo",
    description: "Products, projects and tasks",
    appType: "webView",
    logo: "mdi-view-column",
    page: "projects/all.html",
    entryID: 2,
  },
  {
    name: "canteen",
    displayName: "食堂菜单",
    description: "This week's meals. The first visit is refused.",
    appType: "webView",
    logo: "mdi-silverware-fork-knife",
    page: "canteen.html",
    entryID: 3,
  },
  {
    name: "handbook",
    displayName: "员工手册",
    description: "Opens in the browser",
    appType: "browser",
    logo: "mdi-book-open-variant",
    page: "handbook.html",
    pinnedOnMenu: "main-fixed",
  },
] as const;

export const listWebApps = ({ address }: Context): readonly object[] =>
  APPS.map(({ page, ...app }) => ({
    ...app,
    type: "app",
    version: "1.0.0",
    webViewUrl: `${address}backend/${page}`,
    enable: true,
  }));

const guests = new WeakMap<Context, Set<number>>();

/** Returns undefined at the person's first visit. */
function visitCanteen(context: Context, person: Person): string | undefined {
  const known = guests.get(context) ?? new Set();
  guests.set(context, known);
  const isKnown = known.has(person.id);
  known.add(person.id);
  return isKnown ? `${context.address}backend/canteen.html` : undefined;
}

function visitBoard({ address, store }: Context): string {
  const kitchen = [...store.allChats()].find(({ name }) => name === "茶水间");
  return `${address}backend/board.html?${new URLSearchParams({ chat: kitchen?.gid ?? "" })}`;
}

/**
 * Returns the address of an app for one person, or undefined if there is none.
 *
 * @param page the page to open in the app; empty for the first one
 */
export function visitApp(
  context: Context,
  person: Person,
  entry: number | string,
  page: string,
): string | undefined {
  switch (Number(entry)) {
    case 1:
      return visitBoard(context);
    case 2:
      return visitProjects(context.address, page, person.account);
    case 3:
      return visitCanteen(context, person);
    default:
      return undefined;
  }
}
