/*
 * Exercises the dialogs for moving a chat to a new category and for adding a category, using real
 * focus and key presses. Before each test an account is entered, the socket's `sendAndListen` is
 * replaced by a recorder, and two chats are listed, one of them in "Work". A test opens a dialog,
 * waits until it has focus and has appeared, types a name and confirms with Enter. What counts
 * afterwards is the recorded requests or the stored categories, along with the way the dialog
 * ends.
 */
import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { getAllUserConfig } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import type { LangKey } from "@/lang/zh-cn";
import { setDebugLogLevel } from "@/utils/debug";
import { showAddCategoryDialog } from "@/views/chats/add-category-dialog";
import { showChatAddCategoryDialog } from ".";

setDebugLogLevel(0);

let sent: unknown[];

beforeEach(async () => {
  await initLang();
  await enter();
  sent = [];
  // Requests other than `chatSetCategory` get the same answer but aren't recorded, so they can't
  // disturb the comparison with `expected`.
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { method, params } = SocketMessage.create(value);
    if (method === "chatSetCategory") sent.push(params);
    return true as never;
  });
  list({ gid: "plain" }, { gid: "work", category: "Work" });
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const dialogs = page.getByRole("dialog");
/** Keys only apply to a dialog that has appeared. */
const opened = () => expect.element(dialogs.last()).toHaveClass("in");
const closed = () => expect.poll(() => dialogs.elements()).toEqual([]);
/**
 * Ending for a refused name: the message has to be visible, and Escape then clears the screen for
 * the next test.
 */
const stays = async (text: LangKey) => {
  await expect.element(dialogs.getByText(lang.string(text))).toBeVisible();
  await opened();
  await userEvent.keyboard("{Escape}");
  await closed();
};
/**
 * Typed like any other title, but the dialog turns it into the empty category name.
 */
const DEFAULT = "默认";

// The columns are the description, the chat, the typed name, the expected ending and the recorded
// requests. "constructor" is also a property that plain objects inherit, so a careless lookup by
// name would take it for an existing category.
test.each<[string, string, string, () => Promise<void>, unknown[]]>([
  ["a name", "plain", "constructor", closed, [[["plain"], "constructor"]]],
  ["none", "plain", "", () => stays("chats.menu.group.requiredNewName"), []],
  [
    "a name that the client uses itself",
    "plain",
    "_hidden",
    () => stays("chats.menu.group.existsTip"),
    [],
  ],
  ["the name of the default category", "work", DEFAULT, closed, [[["work"], ""]]],
  ["the name of the chat's current category", "work", "Work", closed, []],
])("a chat is moved to a new category: %s", async (_, gid, name, ends, expected) => {
  showChatAddCategoryDialog(getChat(gid));
  await dialogs.getByLabelText(lang.string("chats.menu.group.create")).click();
  await expect.element(dialogs.getByRole("textbox")).toHaveFocus();
  await opened();
  await userEvent.keyboard(`${name}{Enter}`);
  await ends();
  expect(sent).toEqual(expected);
});

test.each(["Work", DEFAULT, "_archived"])("a category isn't created twice: %s", async (name) => {
  showAddCategoryDialog();
  await expect.element(dialogs.getByRole("textbox")).toHaveFocus();
  await opened();
  await userEvent.keyboard(`${name}{Enter}`);
  await stays("chats.menu.group.existsTip");
  // Neither a second entry nor "_archived" may have been added to the two existing keys.
  expect(Object.keys(getAllUserConfig()?.groupsCategories ?? {}).sort()).toEqual(["", "Work"]);
});
