import "@/platform/testing/bridge";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { loadEmoji } from "@/components/emoji";
import { updateConfig } from "@/config";
import {
  addContextMenuCreator,
  getMenuItemsForContext,
  type MenuContext,
  removeContextMenuCreator,
} from "@/core/context-menu";
import type { RawValues } from "@/core/db/entity";
import { ChatMessage, CONTENT_TYPES } from "@/core/im/chat-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, getChat, leave, list, ME } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { getCurrentUser } from "@/core/profile";
import type { User } from "@/core/profile/user";
import platform from "@/platform";
import { setDebugLogLevel } from "@/utils/debug";
import { copyMessages } from "./copy-messages";
import { registerIMMenus } from "./menus";

setDebugLogLevel(0);

const clipboard = { write: vi.fn(), writeText: vi.fn() };

let user: User;

beforeAll(async () => {
  await Promise.all([loadEmoji(), initLang()]);
  registerIMMenus();
  Object.assign(platform.modules, { clipboard });
});
beforeEach(async () => {
  vi.clearAllMocks();
  user = await enter([
    ...(["chatGroupAvatar", "chatArchive", "mergeChats", "fileServer", "chatSetAdmins"] as const),
  ]);
});
afterEach(leave);

/** Returns the ids of the items, with "-" for dividers. */
const menu = (name: string, context: MenuContext): string =>
  getMenuItemsForContext(name, context)
    .map(({ id, type }) => (type === "divider" ? "-" : (id ?? "?")))
    .join(" ");

const MINE = "mine";
const SET = "chat-setting-dialog chat-setting-avatar-dialog";

test.each<[string, RawValues, string, MenuContext]>([
  [
    "the owner of a group",
    { createdBy: MINE, public: true },
    `chat-star chat-mute chat-invite-link chat-rename ${SET} - chat-transfer chat-archive-dialog chat-dismiss chat-merge - chat-exit`,
    {},
  ],
  ["a member", { createdBy: "tom" }, "chat-star chat-mute - chat-exit", {}],
  [
    "an admin, who can't transfer or disband the group",
    { createdBy: "tom", admins: [ME] },
    `chat-star chat-mute chat-rename ${SET} - chat-exit`,
    {},
  ],
  [
    "the owner of an archived group",
    { createdBy: MINE, archiveDate: 1_700_000_000 },
    "chat-unarchive chat-dismiss",
    {},
  ],
  ["a member of an archived group", { archiveDate: 1_700_000_000 }, "chat-exit", {}],
  ["two people", { gid: "1&2", type: "one2one" }, "chat-star chat-mute", {}],
  ["notifications", { type: "robot" }, "", {}],
])("actions for a chat: %s", (_, fields, expected, context) => {
  const createdBy = fields.createdBy === MINE ? user.account : fields.createdBy;
  list({ gid: "g", ...fields, createdBy });
  const chat = getChat(String(fields.gid ?? "g"));
  expect(menu("chat.actions", { ...context, chat })).toBe(expected);
  expect(menu("chat.toolbar.more", { ...context, chat })).toBe(expected);
});

test.each<[string, RawValues, string, MenuContext]>([
  ["a public group that the user hasn't joined", { gid: "other" }, "joinPublicGroup", {}],
  [
    "in the list of recent chats",
    { createdBy: "tom", hide: true },
    "chat-star chat-mute - chat-exit chat-hide ? - chat-copy-gid",
    { menuType: "recents" },
  ],
  [
    "in the list of groups by category",
    { createdBy: "tom" },
    "chat-star chat-mute - chat-exit chat-category - chat-copy-gid",
    { menuType: "groups", viewType: "category" },
  ],
])("the menu of a chat: %s", (_, fields, expected, context) => {
  list({ gid: "g", ...fields });
  expect(menu("chat.menu", { ...context, chat: "g" })).toBe(expected);
});

test.each<[string, RawValues, number, string]>([
  ["in a group", {}, 2, "member-mention chat-active"],
  ["in a group where the user can't speak", { committers: "2" }, 2, "chat-active"],
  ["the user", {}, ME, ""],
  ["in a chat of two members", { gid: "1&2", type: "one2one" }, 2, ""],
])("the menu of a message's sender: %s", (_, fields, member, expected) => {
  list({ gid: "g", ...fields });
  expect(menu("chat.member", { member, chat: String(fields.gid ?? "g") })).toBe(expected);
});

const message = (fields: RawValues): ChatMessage =>
  new ChatMessage({ id: 5, index: 5, cgid: "g", user: ME, date: Date.now(), ...fields });

const OWN = "message-reply message-share message-retract";

test.each<[string, RawValues, RawValues, string]>([
  ["the user's own message", {}, { contentType: "text" }, `message-copy message-copy-md - ${OWN}`],
  ["a colleague's", {}, { user: 2 }, "message-copy - message-reply message-share"],
  [
    "a colleague's message, for an admin",
    { admins: [ME] },
    { user: 2 },
    `message-copy - ${OWN} message-pin`,
  ],
  ["in an archived group", { archiveDate: 1_700_000_000 }, {}, "message-copy - message-share"],
  [
    "a message that hasn't been sent yet",
    { admins: [ME] },
    { id: 0 },
    "message-copy - message-share",
  ],
  [
    "in a group where the user can't speak",
    { committers: "2" },
    { user: 2 },
    "message-copy - message-share",
  ],
  [
    "a web address",
    {},
    { contentType: "object", content: '{"type":"url","url":"https://a.b/c"}' },
    `copy-selected-text open-link copy-link - ${OWN}`,
  ],
  [
    "code",
    {},
    { contentType: "code", content: '{"code":"a"}' },
    `message-copy message-copy-md - ${OWN}`,
  ],
  [
    "an emoji",
    {},
    { contentType: "emotion", content: '{"content":":smile:"}' },
    `copy-emoticon - ${OWN}`,
  ],
  ["a card of an unknown kind", {}, { contentType: "object", content: '{"type":"new"}' }, OWN],
])("the menu of a message: %s", (_, chat, fields, expected) => {
  list({ gid: "g", createdBy: "tom", ...chat });
  const shown = message({ contentType: "plain", content: "text", ...fields });
  expect(menu("message", { message: shown })).toBe(expected);
});

test("packages get the records, also where a menu is opened with an id", () => {
  list({ gid: "g", createdBy: "tom" });
  const shown = message({ content: "x" });
  chatMessagesStore.store(shown);
  const create = vi.fn(() => []);
  const id = addContextMenuCreator("chat.menu,message", create);
  menu("chat.menu", { chat: "g" });
  expect(create).toHaveBeenLastCalledWith(expect.objectContaining({ chat: getChat("g") }));
  menu("message", { params: [String(shown.id)] });
  expect(create).toHaveBeenLastCalledWith(expect.objectContaining({ message: shown }));
  removeContextMenuCreator(id);
});

test("packages can forward a file of which they only know the fields", () => {
  const content = '{"name":"a.pdf","id":3,"size":9,"send":true}';
  const { fileContent: file } = message({ contentType: "file", content });
  expect(menu("chat.sidebar.file", Object({ file }))).toBe("file-share");
});

test("the compact view of a message offers neither forwarding nor selecting", () => {
  list({ gid: "g", createdBy: "tom" });
  const context = { message: message({ content: "x" }), startMultiSelection: () => {} };
  expect(menu("message.basic", context)).toContain("message-share message-multi-selection");
  updateConfig({ ui: { "chat.simpleChatView": true } });
  expect(menu("message.basic", context)).toBe("message-reply message-retract");
  updateConfig({ ui: { "chat.simpleChatView": false } });
});

test.each<[string, RawValues, string]>([
  ["a member", {}, "emoticon image captureScreen - file code markdown setFontSize tips"],
  [
    "for an admin, with announcements",
    { admins: [ME] },
    "emoticon image captureScreen - file code markdown setFontSize tips - bulletin",
  ],
  [
    "in a chat with a bot, with its commands",
    { type: "bot" },
    "emoticon image captureScreen - bot-command-hint - file code markdown setFontSize tips",
  ],
])("the buttons above the send box: %s", (_, fields, expected) => {
  list({ gid: "g", createdBy: "tom", ...fields });
  expect(menu("chat.sendbox.toolbar", { chat: "g" })).toBe(expected);
});

test.each([
  ["Ctrl+Enter", 6, "Ctrl+Enter"],
  ["Ctrl+Shift+S", 7, "Ctrl+Shift+S"],
])("the key to send messages, if it is set to %s", (hotkey, count, ticked) => {
  const settings = getCurrentUser()?.config;
  if (settings) settings.sendMessageHotkey = hotkey;
  const items = getMenuItemsForContext("chat.sendbox.sendButton", {}).slice(1);
  expect(items).toHaveLength(count);
  expect(items.filter(({ checked }) => checked).map(({ label }) => label)).toEqual([ticked]);
});

/** Clicks an item like the menu component. */
function click(name: string, context: MenuContext, id: string): void {
  const item = getMenuItemsForContext(name, context).find((one) => one.id === id);
  if (!item?.click) throw new Error(`There is no item "${id}".`);
  Reflect.apply(item.click, undefined, [item, 0, new MouseEvent("click")]);
}

test.each<[string, RawValues, object]>([
  [
    "plain text is escaped in the HTML",
    { content: "a<b>c\n[@Tom](@#2) :smile:" },
    { text: "a<b>c\n@Tom 😄", html: expect.stringContaining("a&lt;b&gt;c<br>") },
  ],
  [
    "code is copied as it was written",
    { contentType: CONTENT_TYPES.code, content: '{"code":"/** a */\\nb<c>();"}' },
    { text: "/** a */\nb<c>();", html: expect.stringContaining("b&lt;c&gt;();") },
  ],
  [
    "Markdown is copied without its markup",
    { contentType: CONTENT_TYPES.text, content: "**a** &lt; b :smile:" },
    { text: "a < b 😄", html: expect.stringContaining("<strong>a</strong> &lt; b 😄") },
  ],
  [
    "a table is copied with tabs between its cells",
    { contentType: CONTENT_TYPES.text, content: "| a | b |\n|---|---|\n| 1 | 2 |\n\nend" },
    { text: "a\tb\n1\t2\n\nend", html: expect.stringContaining("<table>") },
  ],
  [
    "a list is copied with its numbers",
    { contentType: CONTENT_TYPES.text, content: "3. a\n5. b" },
    { text: "3. a\n5. b", html: expect.stringContaining("<span>5. </span>b") },
  ],
  [
    "a file is copied as its name",
    { contentType: CONTENT_TYPES.file, content: '{"name":"a&b.pdf","id":3}' },
    { text: "a&b.pdf", html: expect.stringContaining("a&amp;b.pdf") },
  ],
])("copying a pinned message: %s", (_, fields, expected) => {
  list({ gid: "g" });
  const context = { chat: getChat("g"), message: message({ contentType: "plain", ...fields }) };
  click("chat.pinned", context, "copy-message");
  expect(clipboard.write).toHaveBeenCalledWith(expected);
});

test("code is copied as Markdown with its language and name", () => {
  list({ gid: "g" });
  const content = JSON.stringify({ code: "let a;\nlet b;", lang: "js", name: "a.js" });
  const context = { message: message({ contentType: "code", content }) };
  click("message.code", context, "message-copy-md");
  expect(clipboard.writeText).toHaveBeenCalledWith("```js:a.js\nlet a;\nlet b;\n```");
});

test.each([
  ["plain", "  Ship\tYear\n  Anna  1912", "  Ship\tYear\n  Anna  1912"],
  ["text", "1. a\n\n2. b\n\n```\nc\n\td\n```", "1. a\n\n2. b\n\nc\n\td"],
])("a copied message looks the same in a mail or document: %s", (contentType, content, shown) => {
  list({ gid: "g" });
  copyMessages([message({ contentType, content })]);
  const { html = "", text } = vi.mocked(clipboard.write).mock.lastCall?.[0] ?? {};
  const mail = document.createElement("div");
  mail.append(...new DOMParser().parseFromString(html, "text/html").body.childNodes);
  document.body.append(mail);
  getSelection()?.selectAllChildren(mail);
  expect([`${getSelection()}`, text]).toEqual([shown, shown]);
  expect(mail.querySelector("button")).toBeNull();
  mail.remove();
});

test("several messages are copied completely, as plain and as formatted text", () => {
  list({ gid: "g" });
  const kinds: readonly (readonly [string, unknown])[] = [
    ["plain", "List<String> a;\n[@Tom](@#2) :smile:"],
    ["text", "**Look** at `a<b>`"],
    ["code", { code: "  if (a < b) {\n  }" }],
    ["file", { name: "a&b.pdf", id: 3 }],
    ["image", { name: "sun.png", id: 4, type: "image/png" }],
    ["image", { type: "base64", name: "dot.png", content: "data:image/png;base64,AA==" }],
    ["emotion", { type: "emoji", content: ":smile:" }],
    ["object", { type: "url", url: "https://a.b/?c&d" }],
  ];
  const messages = kinds.map(([contentType, value], place) => {
    const content = typeof value === "string" ? value : JSON.stringify(value);
    return message({ id: 20 + place, gid: `m${place}`, contentType, content });
  });
  copyMessages(messages);
  const { text = "", html = "" } = vi.mocked(clipboard.write).mock.lastCall?.[0] ?? {};
  expect(text.split("\n")).toEqual([
    ...["List<String> a;", "@Tom 😄", "Look at a<b>", "  if (a < b) {", "  }", "a&b.pdf"],
    ...["sun.png", "dot.png", "😄", "https://a.b/?c&d"],
  ]);
  const pasted = new DOMParser().parseFromString(html, "text/html");
  expect([...pasted.querySelectorAll("code")].map(({ textContent }) => textContent)).toEqual([
    "a<b>",
    "  if (a < b) {\n  }",
  ]);
  expect(pasted.body.textContent).toContain("List<String> a;");
  const addresses = [...pasted.images].map(({ src }) => src);
  expect(addresses).toEqual([
    expect.stringMatching(/^https:\/\/a\.b.*fileDownload\?fileName=sun\.png/),
    "data:image/png;base64,AA==",
  ]);
});
