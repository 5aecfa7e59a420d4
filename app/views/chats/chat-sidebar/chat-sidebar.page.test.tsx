import "@/platform/testing/bridge";
import "@/style/index.css";
import { draw, stage } from "@tests/stage";
import { Activity } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import "@/components/context-menu";
import { filesStore } from "@/core/files/files-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { registerIMMenus } from "@/core/im/im-ui/menus";
import { enter, getChat, leave, list, ME, push } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { createUser, emitUserLoginEvent } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import ChatSidebar from ".";

setDebugLogLevel(0);
registerIMMenus();

/** Server replies by method. */
let answers: Record<string, () => unknown>;

beforeEach(async () => {
  await initLang();
  await enter();
  membersStore.store([
    { id: 3, account: "ann", realname: "Ann", status: "offline" },
    { id: 4, account: "bob", realname: "Bob", status: "busy" },
    { id: 5, account: "eve", realname: "Eve", status: "online" },
  ]);
  answers = {};
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(socket, "sendAndListen").mockImplementation(
    async (request) => answers[SocketMessage.create(request).method]?.() as never,
  );
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const GROUP = { gid: "g", members: [2, 3, 4, 5, ME], createdBy: "ann", admins: [4] };

const findRows = () => [...stage.querySelectorAll(".app-member-list-item")];
const readNames = () => findRows().map((row) => row.querySelector(".title")?.textContent);
const row = (name: string) => page.getByText(name, { exact: true });
const button = (name: string) =>
  page.getByRole("button", { name: lang.string(`chat.sidebar.${name}`) });

test("lists the user first, then admins and online members, with icons for admins and blocked members", () => {
  list({ ...GROUP, committers: `${ME},3,4,5` });
  draw(<ChatSidebar chat={getChat("g")} />);
  expect(readNames()).toEqual(["Mia", "Bob", "Ann", "Eve", "Tom"]);
  const kinds = ["hue-rotate", "sprite-member-admin", "mdi-account-lock-outline"];
  const marks = findRows().map((element) =>
    kinds.find((kind) => element.querySelector(`[role=img].${kind}`)),
  );
  expect(marks).toEqual([undefined, kinds[0], kinds[1], undefined, kinds[2]]);
});

test("selecting one member opens a chat, several a new group; the selection stays if no name is entered", async () => {
  list(GROUP);
  draw(<ChatSidebar chat={getChat("g")} />);
  await row("Eve").click({ button: "right" });
  await page.getByText(lang.string("common.multiSelection")).click();
  await expect.element(button("createChat")).toBeVisible();
  await row("Mia").click();
  expect(button("createGroup").query()).toBeNull();
  await row("Tom").click();
  expect(button("createChat").query()).toBeNull();

  await button("createGroup").click();
  await page.getByRole("dialog").getByText(lang.string("common.cancel")).click();
  await expect.element(page.getByRole("dialog")).not.toBeInTheDocument();
  expect(stage.querySelectorAll("[aria-checked=true]")).toHaveLength(2);
  await button("cancelSelection").click();
  expect(stage.querySelector("[aria-checked]")).toBeNull();
});

test("members that couldn't be loaded appear after the reconnect", async () => {
  list({ ...GROUP, members: undefined });
  draw(<ChatSidebar chat={getChat("g")} />);
  expect(stage.querySelector(".spinner")).not.toBeNull();
  await vi.waitFor(() => expect(stage.querySelector(".spinner")).toBeNull());
  expect(readNames()).toEqual([]);
  answers.chatGetMembers = () => push("chatGetMembers", { gid: "g", members: [ME, 5] });
  emitUserLoginEvent("reconnect", createUser({ server: "a.b", account: "mia" }));
  await vi.waitFor(() => expect(readNames()).toEqual(["Mia", "Eve"]));
});

test("changes that happened while the chat was hidden appear when it is shown again", async () => {
  list(GROUP);
  const show = (mode: "visible" | "hidden") =>
    draw(
      <Activity mode={mode}>
        <ChatSidebar chat={getChat("g")} />
      </Activity>,
    );
  show("visible");
  show("hidden");
  push("chatKick", { gid: "g", members: [2, 3, 5, ME] });
  membersStore.updateKnown({ id: 5, status: "offline" });
  await vi.waitFor(() => expect(membersStore.peekCacheItem(5)?.isOffline).toBe(true));
  show("visible");
  await vi.waitFor(() => expect(readNames()).toEqual(["Mia", "Ann", "Tom", "Eve"]));
});

const readFiles = () =>
  [...stage.querySelectorAll(".app-file-list-item .title")].map(({ textContent }) => textContent);

async function openFiles(className?: string): Promise<void> {
  list(GROUP);
  const file = (id: number, name: string) => ({
    ...{ id, index: id, cgid: "g", contentType: "file", user: 2, gid: `m${id}`, date: id * 1e9 },
    content: JSON.stringify({ id, gid: `f${id}`, name, size: 10, send: true }),
  });
  chatMessagesStore.store([file(1, "plan.txt"), file(2, "bill.pdf")]);
  await chatMessagesStore.unsaved.flush();
  draw(<ChatSidebar chat={getChat("g")} className={className} />);
  await page.getByRole("tab", { name: lang.string("chat.sidebar.tab.files.label") }).click();
  await vi.waitFor(() => expect(readFiles()).toEqual(["bill.pdf", "plan.txt"]));
}

test("in a narrow sidebar, the buttons under the pointer leave names and rows as they are", async () => {
  stage.style.width = "175px";
  await openFiles("is-size-sm");
  const measure = () =>
    [...stage.querySelectorAll(".app-file-list-item, .app-file-list-item .title")].map((element) =>
      JSON.stringify(element.getBoundingClientRect()),
    );
  const sizes = measure();
  await userEvent.hover(page.getByText("bill.pdf"));
  await expect.element(page.getByTitle(lang.string("common.download")).first()).toBeVisible();
  expect(measure()).toEqual(sizes);
});

test("the search results of files stay while one of them is downloaded", async () => {
  await openFiles();
  await userEvent.fill(page.getByPlaceholder(lang.string("common.search")), " PLAN ");
  await vi.waitFor(() => expect(readFiles()).toEqual(["plan.txt"]));
  const bill = filesStore.getFile("f2");
  bill?.networking.startDownload();
  bill?.networking.updateDownloadLoaded(4);
  const plan = filesStore.getFile("f1");
  plan?.networking.startDownload();
  plan?.networking.updateDownloadLoaded(5);
  await vi.waitFor(() => expect(stage.textContent).toContain("5.00B / 10.00B"));
  expect(readFiles()).toEqual(["plan.txt"]);
});
