import { expect, test } from "vitest";
import type { User } from "@/core/profile/user";
import {
  isChatFile,
  isCompanyPage,
  leastRightsOf,
  type PageApp,
  readPageRequest,
  rightsOf,
} from "./page-rights";

const user = {
  backendURL: "https://chat.firm.com:11443/web/",
  server: { hostname: "chat.firm.com" },
} as User;

test.each([
  ["the company's web application", "https://chat.firm.com:11443/web/?m=my", "company"],
  ["another port of the company's server", "https://chat.firm.com/web/", "other"],
  ["another site", "https://chat.firm.com.evil.com:11443/web/", "other"],
  ["a file from a chat", "https://chat.firm.com:11443/fileDownload?id=3", "file"],
  ["a file from a chat, at another port", "http://chat.firm.com:11444/fileDownload", "file"],
  [
    "a file from a chat, with an unusual path",
    "https://chat.firm.com:11443//%66iledownload/?id=3",
    "file",
  ],
  ["a page of another server with the path of a file", "https://evil.com/fileDownload", "other"],
  ["an empty page", "about:blank", "other"],
  ["no address, while nobody is logged in", "", "other", null],
])("%s", (_, address, kind, session: User | null = user) => {
  const found = isChatFile(address, session) ? "file" : "other";
  expect(isCompanyPage(address, session) ? "company" : found).toBe(kind);
});

const view = { viewId: "v1", modalId: "d1" };
const style = (json: string) => `updateViewStyle/v1/${encodeURIComponent(json)}`;

test.each([
  ["https://a.com/b", { address: "https://a.com/b" }],
  ["mailto:tom@a.com", null],
  ["file:///etc/hostname", null],
  ["krt:closeModal/", { commandLine: "closeModal/d1" }],
  ["krt://closeModal/other", { commandLine: "closeModal/d1" }],
  [`krt:${style('{"height":300,"position":"fixed"}')}/`, { commandLine: style('{"height":300}') }],
  [`krt:${style('{"position":"fixed"}')}/`, null],
  ["krt:updateViewStyle/v2/%7B%22height%22%3A300%7D/", null],
  ["krt:sendContentToServerBySendbox/hi", null],
  ["krt:closeModal/|sendContentToServerBySendbox/hi", null],
])("a page of another website requests %s", (url, request) => {
  expect(readPageRequest(url, view, "view")).toEqual(request);
});

test.each([
  ["krt:closeModal/", "closeModal/d1/"],
  ["krt:showMessager/closeModal", "showMessager/closeModal"],
  ["krt://showMessager/hi|closeModal", "showMessager/hi|closeModal/d1"],
])("a page of the company requests %s", (url, commandLine) => {
  expect(readPageRequest(url, view, "all")).toEqual({ commandLine });
});

const createApp = (isTrusted: boolean): PageApp => ({
  name: "board",
  isOwnPage: (address) => address.startsWith("https://board.com"),
  isTrusted: () => isTrusted,
});

test.each([
  ["https://board.com/news", "all", "app"],
  ["https://other.com/", "view", "view"],
  ["https://chat.firm.com:11443/web/", "all", "all"],
  ["https://chat.firm.com:11443/fileDownload?id=3", "view", "view"],
])(
  "in the view of an app, %s has the rights %s, or %s if the user wasn't asked",
  (page, trusted, not) => {
    expect(rightsOf(page, user, createApp(true))).toBe(trusted);
    expect(rightsOf(page, user, createApp(false))).toBe(not);
  },
);

test.each([
  ["all", ["https://chat.firm.com:11443/web/", "https://chat.firm.com:11443"]],
  ["app", ["https://chat.firm.com:11443/web/", "https://board.com"]],
  ["view", ["https://chat.firm.com:11443/web/", "https://board.com/", "https://other.com/"]],
  ["view", ["https://chat.firm.com:11443/web/", "null"]],
])("a page has the rights %s when its frames show %j", (rights, pages) => {
  expect(leastRightsOf(pages, user, createApp(false))).toBe(rights);
});

const header = (style: string, app = "board") =>
  `setAppHeaderStyle/${app}/${encodeURIComponent(style)}`;

test.each([
  [header('{"background":"rgb(0, 1, 2)","color":"#fff"}'), true],
  [header("#0d6880"), header('{"background":"#0d6880"}')],
  [
    header('{"background":"url(https://a.com/)","position":"fixed","color":"red"}'),
    header('{"color":"red"}'),
  ],
  [header('{"icon":"https://a.com/a.png"}'), null],
  [header("red", "mail"), null],
  ["setAppBackColor/board/red", true],
  ["setAppBackColor/board/url(%22https%3A%2F%2Fa.com%22)", null],
  ["showMessager/hi", null],
])("a page of an unknown app requests %s", (line, allowed) => {
  const ofApp = { ...view, app: createApp(false) };
  const commandLine = allowed === true ? line : allowed;
  expect(readPageRequest(`krt:${line}`, ofApp, "app")).toEqual(commandLine && { commandLine });
  expect(readPageRequest(`krt:${line}`, ofApp, "view")).toBeNull();
});
