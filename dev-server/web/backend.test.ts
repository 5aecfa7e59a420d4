/*
 * Tests the back end's pages over HTTP against a running server: uploads of group pictures, the
 * choice of an avatar and the office page. The tests share one server, one logged-in peer and one
 * key, all made before the first test. Those that use authorized addresses set `serverInfo`
 * themselves first, because it decides how the server reads an address.
 */
import { digest } from "@dev-server/company/people";
import { renderPng } from "@dev-server/files/pictures";
import { type DevServer, startDevServer } from "@dev-server/server";
import { Peer, tokenKey } from "@dev-server/testing/peer";
import { afterAll, beforeAll, expect, test } from "vitest";

let server: DevServer;
let mia: Peer;
let key: string;
beforeAll(async () => {
  server = await startDevServer();
  mia = await Peer.logIn(server.address, "mia");
  key = tokenKey("mia", String(mia.info.authToken), Date.now(), mia.info.authTokenAuthWindow);
});
afterAll(() => server.stop());

/**
 * "{key}" is a placeholder because the tables of cases are built while the file loads, before
 * `beforeAll` has made the key. `upload` and `open` fill it in.
 */
const QUERY = "index.php?m=im&f=authorize&account=mia&token={key}&device=desktop&url=";
const UPLOAD = encodeURIComponent("index.php?m=file&f=uploadChatAvatar");
/**
 * Holds two addresses, one in the other. The server removes the last ".html" and splits at "-",
 * which leaves "file_uploadChatAvatar.html" as the fourth value; that is then read again with "_"
 * as its separator.
 */
const PATH = "im-authorize-mia-{key}-desktop-file_uploadChatAvatar.html.html";
const PATH_INFO = { requestType: "PATH_INFO", requestFix: "-" };

/**
 * Sends a valid upload unless a case says otherwise: `headers` comes last in the request, so a
 * case can replace the cookie or the required header.
 */
async function upload(address: string, headers: Record<string, string> = {}) {
  const svg = '<svg xmlns="http://www.w3.org/2000/svg" width="100" height="100"/>';
  const form = new FormData();
  form.append("imgFile", new Blob([new Uint8Array(await renderPng(svg))]), "avatar.png");
  return fetch(`${server.address}backend/${address.replace("{key}", key)}`, {
    method: "POST",
    body: form,
    headers: {
      "X-Requested-With": "XMLHttpRequest",
      cookie: `lang=en; sid=${digest(`${mia.id}:${mia.sessionID}`)}`,
      ...headers,
    },
  });
}

test.each([
  ["a query", {}, QUERY + UPLOAD],
  ["a path", PATH_INFO, PATH],
])("a group's picture is uploaded to %s", async (_, info, address) => {
  server.control.serverInfo = info;
  const response = await upload(address);
  expect(response.status).toBe(200);
  const { id } = await response.json();
  const gid = server.actions.chatNamed("客户端研发组");
  const avatar = { type: "image", data: { imgId: id } };
  // The picture is set by one person and read by another, which shows that the id from the upload
  // reaches the chat as an address that can be fetched.
  server.actions.ask("chen.siyuan", "chatsetavatar", [gid, avatar]);
  const chat = server.actions.ask("mia", "chatgetbygid", [gid]) as {
    avatar: { data: { imgUrl: string } };
  };
  expect((await fetch(chat.avatar.data.imgUrl)).status).toBe(200);
});

// Each case spoils one thing about a valid upload. Only the wrong key leads to 401, the status
// that a refused login carries; the others end as malformed requests with 400.
test.each([
  ["an address in path format", 400, PATH, {}],
  ["a missing parameter", 400, QUERY.replace("&device=desktop", "") + UPLOAD, {}],
  ["another target", 400, `${QUERY}index.php`, {}],
  ["a wrong key", 401, QUERY.replace("{key}", "x") + UPLOAD, {}],
  ["a wrong cookie", 400, QUERY + UPLOAD, { cookie: "sid=x" }],
  ["a missing header", 400, QUERY + UPLOAD, { "X-Requested-With": "" }],
])("an upload with %s is refused", async (_, status, address, headers) => {
  server.control.serverInfo = {};
  expect((await upload(address, headers)).status).toBe(status);
});

const AVATAR = `${QUERY}${encodeURIComponent("index.php?m=user&f=changeavatar")}`;

test("a member can change their avatar and is still logged in at the next visit", async () => {
  server.control.serverInfo = {};
  const open = (headers = {}) =>
    fetch(`${server.address}backend/${AVATAR.replace("{key}", key)}`, { headers });
  const first = await open();
  expect(first.headers.get("content-security-policy")).toContain("frame-ancestors 'none'");
  // `fetch` keeps no cookies here, so the test passes them on by hand. The part before the first
  // semicolon is the name and value, without attributes such as Path.
  const cookie = first.headers.get("set-cookie")?.split(";")[0] ?? "";
  expect(await (await open({ cookie })).text()).toContain("Still logged in");

  // Starts waiting before the request is sent, so that the push can't arrive unnoticed.
  const changed = mia.next("userupdate");
  const choose = (headers = {}) =>
    fetch(`${server.address}backend/portrait?look=3`, { method: "POST", headers });
  expect((await choose()).status).toBe(401);
  expect((await choose({ cookie })).status).toBe(204);
  expect((await changed).data).toEqual({ id: 1, avatar: "avatar/1-3.png" });
  expect((await fetch(`${server.address}avatar/1-3.png`)).status).toBe(200);
});

test.each([
  ["a file from the user's chats", "新人手册.md", {}, 200],
  ["a file with another user's id", "新人手册.md", { userID: "2" }, 403],
  ["a file with an invalid session", "新人手册.md", { sessionID: "x" }, 403],
])("the office page of %s", async (_, name, more, status) => {
  const messages = server.actions.messages(server.actions.chatNamed("文件样本"));
  const found = messages.find(({ content }) => content.includes(name));
  // The page doesn't use these four, but the address is only recognised if all nine parameters are
  // there. An empty `serverName` counts as present.
  const address = { serverName: "", protocol: "http", hostname: "127.0.0.1", port: "1" };
  const query = new URLSearchParams({
    ...{ m: "integration", f: "wopi", fileID: String(found?.id), ...address },
    ...{ sessionID: mia.sessionID, mode: "ro", messageID: String(found?.id), userID: "1" },
    ...more,
  });
  const response = await fetch(`${server.address}backend/index.php?${query}`);
  expect(response.status).toBe(status);
});
