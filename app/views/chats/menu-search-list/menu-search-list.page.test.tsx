import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { act } from "react";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { events } from "@/core/events";
import { Chat } from "@/core/im/chat";
import { startActiveChat } from "@/core/im/chat-active-state";
import { chatsStore } from "@/core/im/chats-store";
import { onSendContentToChat } from "@/core/im/send-box-bridge";
import { enter, leave } from "@/core/im/testing/account";
import { getRoutePath } from "@/core/ui/router";
import { openRoute } from "@/core/ui/testing/open-route";
import Menu from "@/views/chats/menu";
import MenuSearchList, { SEARCH_INPUT, SEARCH_SCOPE } from ".";
import { isTooShort } from "./search-text";

const groups = (...names: readonly string[]): Chat[] =>
  names.map((name) => new Chat({ gid: name, id: 1, type: "group", name }));

startActiveChat();

let answers: Map<string, (chats: Chat[]) => void>;
let root: Root;

beforeEach(() => {
  vi.stubGlobal("IS_REACT_ACT_ENVIRONMENT", true);
  answers = new Map();
  vi.spyOn(chatsStore, "searchChats").mockImplementation(
    (text) => new Promise((resolve) => answers.set(text, resolve)),
  );
  const view = document.createElement("div");
  document.body.replaceChildren(view);
  root = createRoot(view);
});
afterEach(async () => {
  await act(() => root.unmount());
  vi.restoreAllMocks();
});

const search = (text: string) =>
  act(() =>
    root.render(
      <>
        <input key={text} id={SEARCH_INPUT} defaultValue={text} data-hotkey-scope={SEARCH_SCOPE} />
        <MenuSearchList search={text} />
      </>,
    ),
  );
const answer = (text: string, chats: Chat[]) =>
  act(async () => {
    chatsStore.store(chats, { putToDatabase: false });
    answers.get(text)?.(chats);
  });
const press = (keys: string) => act(() => userEvent.keyboard(keys));
const rows = () => [...document.querySelectorAll(".item")].map(({ textContent }) => textContent);
const chosen = () => document.querySelector<HTMLElement>(".item.hover")?.dataset.gid;

test.each([
  ["", true],
  ["a", true],
  ["7", true],
  ["张", false],
  ["@", false],
  ["ab", false],
])("is %j too short to search for: %s", (text, expected) =>
  expect(isTooShort(text)).toBe(expected),
);

test("late results don't replace newer ones", async () => {
  await search("an");
  await search("ann");
  await answer("ann", groups("Anna"));
  await answer("an", groups("Andreas", "Anna"));
  expect(rows()).toHaveLength(1);
  expect(rows()[0]).toContain("Anna");
  // A single letter starts no search and keeps the previous results, even if they arrive later.
  await search("a");
  expect(rows()).toHaveLength(1);
  await search("and");
  await search("a");
  await answer("and", groups("Andreas", "Andy"));
  expect(rows()).toHaveLength(2);
});

test("a search whose answer was lost with the connection runs again after the reconnect", async () => {
  const user = await enter();
  onTestFinished(leave);
  await search("ann");
  answers.clear();
  await act(() => void events.emit("server.user.reconnect", user));
  await answer("ann", groups("Anna"));
  expect(rows()).toHaveLength(1);
});

test("arrow keys wrap around, and Enter opens the selected chat and leaves the field", async () => {
  await search("team");
  await answer("team", groups("t1", "t2", "t3"));
  expect(chosen()).toBe("t1");
  document.getElementById(SEARCH_INPUT)?.focus();
  await press("{ArrowUp}");
  expect(chosen()).toBe("t3");
  await press("{ArrowDown}{ArrowDown}");
  expect(chosen()).toBe("t2");
  await press("{Enter}");
  expect(getRoutePath()).toContain("/chats/recents/t2");
  expect(document.activeElement).toBe(document.body);
});

test.each([
  ["Enter", () => press("{Enter}")],
  ["a click", () => act(() => userEvent.click(document.querySelector(".item") ?? document.body))],
])("after %s, the user can continue to write in the open chat", async (_, choose) => {
  await openRoute("chats", "recents", "open");
  await search("op");
  await answer("op", groups("open"));
  const box = document.body.appendChild(document.createElement("textarea"));
  const id = onSendContentToChat("open", () => box.focus());
  document.getElementById(SEARCH_INPUT)?.focus();
  await choose();
  expect(document.activeElement).toBe(box);
  events.off(id);
});

test("Escape returns from the search field to the send box, even if nothing was searched", async () => {
  await openRoute("chats", "recents", "open");
  const focus = vi.fn();
  const id = onSendContentToChat("open", focus);
  await act(() => root.render(<Menu filterType="recents" />));
  document.getElementById(SEARCH_INPUT)?.focus();
  await press("{Escape}");
  expect(focus).toHaveBeenCalledOnce();
  expect(document.activeElement).toBe(document.body);
  events.off(id);
});

test("Enter never opens a result of an earlier text, but the first one for the current text", async () => {
  const draw = (text: string, onOpenFirst?: () => void) =>
    act(() => root.render(<MenuSearchList search={text} onOpenFirst={onOpenFirst} />));
  await draw("li");
  await answer("li", groups("Lisa"));
  await draw("liu", () => {});
  expect(getRoutePath()).not.toContain("Lisa");
  await answer("liu", groups("Liu", "Lisa"));
  expect(getRoutePath()).toContain("/chats/recents/Liu");

  await search("to");
  await answer("to", groups("Tobias"));
  document.getElementById(SEARCH_INPUT)?.focus();
  await press("tom{Enter}");
  expect(getRoutePath()).not.toContain("Tobias");
});

test("what is typed between Enter and the results is written to the opened chat, however late they are", async () => {
  const write = vi.fn();
  const id = onSendContentToChat("Tom", write);
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  const pause = () => act(() => vi.advanceTimersByTimeAsync(1000));
  await act(() => root.render(<Menu filterType="recents" />));
  document.getElementById(SEARCH_INPUT)?.focus();
  await press("to{Enter}");
  await press("m");
  await pause();
  // If nobody is found, the whole text is searched.
  await answer("to", []);
  await pause();
  await press("{Enter}Hi ");
  await pause();
  await answer("tom", groups("Tom"));
  expect(write).toHaveBeenCalledWith(expect.objectContaining({ content: "Hi " }));
  events.off(id);
});

test("a word that is being composed when the results arrive is written to the opened chat as a whole", async () => {
  const write = vi.fn();
  const id = onSendContentToChat("Tom", write);
  await act(() => root.render(<Menu filterType="recents" />));
  const field = document.getElementById(SEARCH_INPUT);
  const compose = (type: string) =>
    act(() => void field?.dispatchEvent(new CompositionEvent(type, { bubbles: true })));
  field?.focus();
  await press("to{Enter}");
  await compose("compositionstart");
  await press("ni");
  await answer("to", groups("Tom"));
  await press(" hao");
  await compose("compositionend");
  expect(write).toHaveBeenCalledWith(expect.objectContaining({ content: "ni hao" }));
  events.off(id);
});

test("only the first of many results are rendered, with a note about the others", async () => {
  await search("all");
  await answer("all", groups(...Array.from({ length: 120 }, (_, place) => `g${place}`)));
  expect(document.querySelectorAll("[data-gid]")).toHaveLength(50);
  expect(document.querySelector(".app-menu-search-more")).not.toBeNull();
});
