import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { setContextMenuDisplay } from "@/core/context-menu-independent";
import { Entity } from "@/core/db/entity";
import { lang, loadLanguage } from "@/core/lang";
import { connectExtensions } from "@/utils/testing/extensions";
import {
  addContextMenuCreator,
  type ContextMenuItem,
  formatContextMenuItems,
  getMenuItemsForContext,
  type MaybeMenuEntry,
  type MenuContext,
  removeContextMenuCreator,
  showContextMenu,
} from ".";
import "./extension-menus";

const added: string[] = [];
const add = (match: string, ids: string, options = {}) =>
  added.push(
    addContextMenuCreator(
      match,
      ids.split(" ").map((id) => ({ id, label: id })),
      options,
    ),
  );

beforeEach(async () => {
  vi.stubGlobal("$platform", { has: () => true, call: () => null });
  await loadLanguage("zh-cn", false);
});
afterEach(() => {
  vi.unstubAllGlobals();
  for (const id of added.splice(0)) removeContextMenuCreator(id);
  document.body.replaceChildren();
});

const idsOf = (items: readonly MaybeMenuEntry[]): string =>
  items.map((item) => (typeof item === "object" && item ? (item.id ?? item.type) : item)).join(" ");

test.each<[string, MaybeMenuEntry[], string]>([
  [
    "no dividers at the start or end, and none twice",
    ["-", { id: "a" }, "divider", { type: "divider" }, { id: "b" }, "-"],
    "a divider b",
  ],
  [
    "a later item replaces an earlier one with the same id",
    [{ id: "a" }, { id: "b" }, { id: "a" }],
    "a b",
  ],
  [
    "an item with an order is moved to that position",
    [{ id: "a" }, { id: "b" }, { id: "c", order: 1 }],
    "a c b",
  ],
  [
    "a moved item doesn't leave two dividers in a row",
    [{ id: "a" }, { id: "b" }, "-", { id: "c", order: 1 }, "-", { id: "d" }],
    "a c b divider d",
  ],
  ["empty entries are dropped", [null, false, { id: "a" }], "a"],
])("formatting: %s", (_, entries, ids) => {
  expect(idsOf(formatContextMenuItems(entries))).toBe(ids);
});

test("labels by language, with a default", () => {
  const label = (item: ContextMenuItem) => formatContextMenuItems([item])[0]?.label;
  expect(label({ label: { "zh-cn": "甲", $default: "A" } })).toBe("甲");
  expect(label({ labels: { en: "B", $default: "A" } })).toBe("A");
  expect(label({ label: "plain" })).toBe("plain");
});

test("menu creators run in their order and are grouped", () => {
  add("m", "a b");
  add("other,m", "c", { order: -1 });
  add("m", "b d", { skipAddDivider: true });
  expect(idsOf(getMenuItemsForContext("m"))).toBe("c divider a b d");
  expect(idsOf(getMenuItemsForContext("m", { options: { exclude: "a,d" } }))).toBe("c divider b");
  addContextMenuCreator("@both", "other,m");
  expect(idsOf(getMenuItemsForContext("@both"))).toBe("c divider a b d");
});

function clickOn(html: string): MouseEvent {
  document.body.append(document.createRange().createContextualFragment(html));
  const event = new MouseEvent("contextmenu", { clientX: 7, clientY: 8, cancelable: true });
  document.body.querySelector("i")?.dispatchEvent(event);
  return event;
}

test("the menu contains items for the link under the pointer, and a copy item for selected text", () => {
  add("m", "a");
  const event = clickOn('<a href="https://a.example/Site_(web)"><i>site</i></a>');
  const items = (options: MenuContext["options"]) =>
    idsOf(getMenuItemsForContext("m", { event, options }));
  expect(items({ linkTarget: true })).toBe("copy-selected-text open-link copy-link divider a");
  expect(items({ copySelect: true, selectedText: "x" })).toBe("a divider copy-selected-text");
  const [copy] = getMenuItemsForContext("m", {
    options: { copySelect: "first", selectedText: "123456789012345678901234567890" },
  });
  expect(copy?.label).toBe(lang.format("menu.copy.select", "12345678901234567890..."));
});

test("a menu opens at the event, has the menu's name as a class, and is never empty", () => {
  const show = vi.fn();
  setContextMenuDisplay(show);
  add("chat.menu", "a");
  addContextMenuCreator("@chats", "chat.menu");
  const event = clickOn("<i>x</i>");
  expect(showContextMenu("@chats", event)).toBe(true);
  expect(show.mock.lastCall?.slice(0, 3)).toEqual([
    { x: 7, y: 8 },
    [{ id: "a", label: "a" }],
    { id: "contextmenu-chats", className: "contextmenu-chats" },
  ]);
  expect(event.defaultPrevented).toBe(true);
  expect(showContextMenu("nobody.knows", { event, options: { position: { x: 1 } } })).toBe(false);
  expect(show.mock.lastCall?.[0]).toEqual({ x: 1, y: 8 });
  expect(show.mock.lastCall?.[1]).toEqual([
    { label: lang.string("common.noAvailableActions"), disabled: true },
  ]);
  expect(() => showContextMenu("m", {})).toThrow("Context and context.event must be set.");

  const button = document.body.appendChild(document.createElement("button"));
  button.style.cssText = "position: fixed; left: 40px; top: 60px; width: 20px; height: 10px";
  button.onclick = (pressed) => showContextMenu("@chats", pressed);
  button.click();
  expect(show.mock.lastCall?.[0]).toEqual({ x: 50, y: 65 });
});

test("an extension can add items to the allowed menus, also by their alias", () => {
  const granted = new Set(["ext.getExtension", "contextmenu.addContextMenuCreator.chat"]);
  const call = connectExtensions(granted);
  addContextMenuCreator("@talk", "chat,message");
  const create = () => [{ id: "x" }];

  expect(() => call("a", "contextmenu.addContextMenuCreator", "@talk", create)).toThrow(
    "has not permission",
  );
  granted.add("contextmenu.addContextMenuCreator.message");
  const id = String(call("a", "contextmenu.addContextMenuCreator", "@talk", create));
  added.push(id);
  add("message", "own", { order: 100 });
  const items = getMenuItemsForContext("message");
  expect(idsOf(items)).toBe("own divider x");
  expect(call("b", "contextmenu.removeContextMenuCreator", id)).toBe(false);
  granted.clear();
  expect(idsOf(getMenuItemsForContext("message"))).toBe("own");
});

test("extensions get neither records nor access to the page, and their results are converted back to records", () => {
  const granted = new Set(["ext.getExtension", "contextmenu.addContextMenuCreator.chat"]);
  const call = connectExtensions(granted);
  const record = new Entity({ gid: "c1" });
  const event = clickOn("<i>x</i>");
  const click = vi.fn();
  const onClick = vi.fn();
  const contextMenu = vi.fn();
  const create = vi.fn((_context: MenuContext) => [{ id: "x", click, onClick, contextMenu }]);
  added.push(String(call("a", "contextmenu.addContextMenuCreator", "chat", create)));
  const open = () => {
    const context = { record, event, options: { exclude: "" }, contexts: { chat: { event } } };
    const item = getMenuItemsForContext("chat", context).at(-1);
    item?.click?.({}, 0, event as never);
    const inMenu = click.mock.lastCall?.[2];
    // The send box's toolbar only passes the event.
    for (const name of ["click", "onClick", "contextMenu"]) Object(item)[name](event);
    const pressed = [click, onClick, contextMenu].map(({ mock }) => mock.lastCall?.[0]);
    const seen = create.mock.lastCall?.[0] ?? {};
    return { seen, events: [seen.event, seen.contexts?.chat?.event, inMenu, ...pressed] };
  };

  const { seen, events } = open();
  expect(seen.record).toBe(record.proxy);
  expect(events.map(({ clientX, target }) => [clientX, target])).toEqual(
    Array(6).fill([7, undefined]),
  );
  granted.add("window.document");
  expect(open().events).toEqual(Array(6).fill(event));

  const own = vi.fn((_context: MenuContext) => []);
  added.push(addContextMenuCreator("own", own));
  call("a", "contextmenu.showContextMenu", "own", seen);
  expect(own.mock.lastCall?.[0].record).toBe(record);
});

test("an error in an extension doesn't affect the other items of a menu, nor that the menu closes", () => {
  const call = connectExtensions(
    new Set(["ext.getExtension", "contextmenu.addContextMenuCreator.chat"]),
  );
  const failure = vi.spyOn(console, "error").mockReturnValue();
  const create = () => {
    throw new Error("broken");
  };
  added.push(String(call("a", "contextmenu.addContextMenuCreator", "chat", create)));
  add("chat", "own");
  expect(idsOf(getMenuItemsForContext("chat"))).toBe("own");
  expect(failure).toHaveBeenCalledOnce();

  added.push(
    String(call("a", "contextmenu.addContextMenuCreator", "chat", [{ id: "a", click: create }])),
  );
  const broken = formatContextMenuItems(getMenuItemsForContext("chat")).at(-1);
  expect(Object(broken).click({}, 0, new MouseEvent("click"))).toBeUndefined();
});
