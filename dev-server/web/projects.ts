/** The company's project management: an app whose pages also appear in notifications, as cards. */
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Context } from "@dev-server/context";
import { escapeHtml } from "./pages";

const FOLDER = "projects/";

/**
 * The keys are strings because they are compared with the name in the path. "all" is taken by the
 * list of items, so it can't be a key.
 */
const ITEMS = new Map([
  ["97", ["Dark colours for printed reports", "Please say what “dark” means on paper."]],
  ["128", ["按部门筛选联系人", "作为新同事，我想先看到自己部门的人，这样第一天就知道该问谁。"]],
  ["311", ["Update the release notes", "The list of known problems is still the old one."]],
  ["312", ["检查安装包签名", "发布前在三个系统上各安装一次。"]],
  ["313", ["Thank the testers", "There is cake on the third floor at 16:00."]],
]);

/**
 * Escapes the title but inserts `content` unchanged, so callers escape the texts they put there.
 * The class "krt-embed" hides the header when the page is shown as a card.
 */
const createPage = (title: string, className: string, content: string): string => `<!doctype html>
<meta charset="utf-8">
<title>${escapeHtml(title)}</title>
<style>
  body { margin: 0; font: 14px/1.6 system-ui; color: #26303d }
  header { position: absolute; inset: 0 0 auto; padding: 8px 16px; background: #eef3fb }
  .krt-embed header { display: none }
  #main { position: relative; top: 40px; padding: 12px 16px }
  h1 { margin: 0; font-size: 15px }
  p { margin: 4px 0 8px }
  button { font: inherit }
</style>
<body class="${className}">
<header>Kanvo</header>
<div id="main">${content}</div>
<script>
  const main = document.getElementById("main");
  const fit = () => window.adjustKRTViewHeight?.(main.offsetHeight);
  for (const button of document.querySelectorAll("button")) {
    button.onclick = () => {
      main.append(Object.assign(document.createElement("p"), { textContent: "赵敏 has read this." }));
      fit();
    };
  }
  if (window.tavoReady) fit();
  else addEventListener("tavo-ready", fit);
</script>
`;

/** Returns the address of a page for a person who is logged in, or undefined for an unknown page. */
export function visitProjects(base: string, page: string, account: string): string | undefined {
  const start = `${base}backend/${FOLDER}`;
  const address = page || `${start}all.html`;
  // The account is added only to pages of this app, because an address with a visitor logs that
  // person in.
  if (!address.startsWith(start)) return undefined;
  const url = new URL(address);
  // Replaces a visitor that is already there and keeps other parameters: "128.html?display=card"
  // becomes "128.html?display=card&visitor=demo" for the account "demo".
  url.searchParams.set("visitor", account);
  return url.href;
}

/** The address of a visit logs the person in. Later pages recognise them by their cookie. */
function isLoggedIn(
  { store, clock, webLogins }: Context,
  request: IncomingMessage,
  response: ServerResponse,
  query: URLSearchParams,
): boolean {
  // A known cookie is enough, and the visitor in the address is then ignored.
  if (webLogins.find(request)) return true;
  const visitor = store.personByLogin(query.get("visitor") ?? "");
  if (visitor) webLogins.begin(response, { person: visitor.id, since: clock.now() });
  // True already at the first visit, although the browser sends the new cookie only with its next
  // request.
  return visitor !== undefined;
}

/** Undefined for other paths. */
export function createProjectPage(
  context: Context,
  request: IncomingMessage,
  response: ServerResponse,
  path: string,
  query: URLSearchParams,
): string | undefined {
  // Comes before the login, so that other paths, such as those of pictures, never start one.
  if (!path.startsWith(FOLDER)) return undefined;
  const name = path.slice(FOLDER.length).replace(/\.html$/, "");
  const className = query.get("display") === "card" ? "krt-embed" : "";
  // Checked before the item is looked up, so people who aren't logged in get the same page for
  // known and unknown items.
  if (!isLoggedIn(context, request, response, query))
    return createPage("Kanvo", className, "<p>Log in first. 请先登录。</p>");
  const [title, text] = ITEMS.get(name) ?? [];
  if (title && text) {
    const heading = `<h1>#${name} ${escapeHtml(title)}</h1>`;
    return createPage(
      title,
      className,
      `${heading}<p>${escapeHtml(text)}</p><button>History</button>`,
    );
  }
  // For an unknown item the back end goes on to its pictures, which answer 404.
  if (name !== "all") return undefined;
  // The links repeat the current query, so a list opened as a card leads to items that are shown
  // as cards too.
  const links = [...ITEMS].map(
    ([id, [item = ""]]) => `<p><a href="${id}.html?${query}">#${id} ${escapeHtml(item)}</a></p>`,
  );
  return createPage("Kanvo", className, links.join(""));
}
