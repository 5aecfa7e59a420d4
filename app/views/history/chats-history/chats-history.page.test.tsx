/*
 * Runs the whole history view in a browser, with messages stored in the real message store and the
 * search function wrapped in a mock. The wrapper calls the real search by default, so tests can
 * count calls, delay one or let one fail. Each test saves messages, types into the search field
 * and waits for the drawn results. Since typing is delayed and the search is asynchronous,
 * expectations have to be polled with vi.waitFor.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { chathistoryAPI, fillChathistoryAPI } from "@/core/chathistory-api";
import { fetchHistory } from "@/core/im/chat-messages-history";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import ChatsHistory from ".";

setDebugLogLevel(0);

let root: Root;
let page: HTMLElement;
/**
 * Taken before beforeEach replaces the entry in chathistoryAPI, so the mock can still reach the
 * real function.
 */
const { searchChatsMessagesInDatabase } = chathistoryAPI;
const search = vi.fn(searchChatsMessagesInDatabase);

/**
 * Stores consecutive messages: from 1000 and a count of 250 gives the ids 1000 to 1249 with the
 * texts "word 1000" to "word 1249". Fields in about come last and override the defaults.
 */
const save = async (cgid: string, from: number, count: number, about: object = {}) => {
  const rows = Array.from({ length: count }, (_, place) => ({
    ...{ id: from + place, index: place + 1, gid: `m${from + place}`, cgid, user: 2 },
    ...{ date: Date.now(), type: "normal", contentType: "plain", content: `word ${from + place}` },
    ...about,
  }));
  chatMessagesStore.store(rows, { skipChatFilter: true });
  // Writes what is still waiting to be saved, because the search reads the database.
  await chatMessagesStore.unsaved.flush();
};

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The reset drops recorded calls and one-time answers of the test before, and the real search is
  // then set again.
  search.mockReset().mockImplementation(searchChatsMessagesInDatabase);
  fillChathistoryAPI({ ...chathistoryAPI, searchChatsMessagesInDatabase: search });
  await initLang();
  await enter();
  // The group "old" is merged into "a", so its results count for "a".
  list({ gid: "a", name: "Team", mergedChats: "old" }, { gid: "b", name: "Other" });
  page = document.body.appendChild(document.createElement("div"));
  page.style.cssText = "width: 1000px; height: 600px";
  root = createRoot(page);
  root.render(<ChatsHistory cgid="a" />);
});
afterEach(async () => {
  root.unmount();
  page.remove();
  vi.restoreAllMocks();
  await leave();
});

const find = (selector: string) => page.querySelector<HTMLElement>(selector);
const type = async (text: string) => {
  // expect.fail() throws while the field is missing, which makes waitFor try again until it is
  // drawn.
  const field = await vi.waitFor(() => find(".app-history-search input") ?? expect.fail());
  await userEvent.fill(field, text);
};
/**
 * Matches the attribute with any value, so it finds each listed result; chosen() narrows this to
 * the one with the value "true".
 */
const results = () => [
  ...page.querySelectorAll<HTMLElement>(".app-history-results [aria-current]"),
];
const chosen = () => find(".app-history-results [aria-current=true]")?.dataset.id;

// 250 and 2 messages match, so the total is 252; 200 of them are listed and the note names the
// other 52. The newest id is 1000 + 249 = 1249.
test("one search returns both results and their number; the newest 200 are listed, and the newest is selected", async () => {
  await save("a", 1000, 250);
  await save("old", 500, 2);
  await type("word");
  await vi.waitFor(() => expect(results()).toHaveLength(200));
  expect(search).toHaveBeenCalledOnce();
  expect(chosen()).toBe("1249");
  expect(find(".app-history-results")?.textContent).toContain("252");
  expect(find(".app-history-results-note")?.textContent).toContain("52");
  expect(find("[data-gid=a] .label.accent")?.textContent).toBe("252");
  expect(find(".app-history-results .highlight")?.textContent).toBe("word");
});

test("selecting a result in a merged group shows the messages around it", async () => {
  await save("a", 1000, 1);
  await save("old", 500, 1);
  // A spy without its own implementation still calls the real method, so messages are read as
  // usual.
  const fetch = vi.spyOn(chatMessagesStore, "fetchChatMessagesByPage");
  /** Chats and messages from which on messages were read. The newest page has no such place. */
  const places = () =>
    fetch.mock.calls.flatMap(([cgid, { pager } = {}]) =>
      typeof pager === "object" && pager?.range ? [[cgid, pager.range[0]]] : [],
    );
  await type("word");
  // These are read just after the results are drawn.
  await vi.waitFor(() => expect(places()).toEqual([["a", 1000]]));
  results()[0]?.click();
  await vi.waitFor(() => expect(chosen()).toBe("500"));
  // The first entry belongs to the result that was selected automatically, so only what follows
  // the click is compared.
  await vi.waitFor(() => expect(places().slice(1)).toEqual([["old", 500]]));
});

test("only the last typed text is searched, also if the page renders in between", async () => {
  await save("a", 1000, 1);
  const field = await vi.waitFor(() => find(".app-history-search input") ?? expect.fail());
  const [, time] = page.querySelectorAll<HTMLSelectElement>(".app-history-search select");
  const change = (control: Element | undefined, kind: string, value: string) => {
    // React overrides the value property on the element itself to notice changes. The setter of
    // the prototype bypasses that, so React sees a new value when the event arrives and calls its
    // handler.
    const { set } = Object.getOwnPropertyDescriptor(Object.getPrototypeOf(control), "value") ?? {};
    set?.call(control, value);
    control?.dispatchEvent(new Event(kind, { bubbles: true }));
  };
  // The three events follow each other without waiting, so they fall within the delay of the
  // search field. The changed filter causes the render in between.
  change(field, "input", "wor");
  change(time, "change", "oneWeek");
  change(field, "input", "word");
  await vi.waitFor(() => expect(results()).toHaveLength(1));
  expect(search.mock.calls.map(([text]) => text)).toEqual(["word"]);
});

test("typing cancels the running search, and its late results are ignored", async () => {
  await save("a", 1000, 1);
  let answer = (_: []): void => {};
  // Only the first search gets this promise, which stays open until answer() is called; the second
  // one runs normally.
  search.mockReturnValueOnce(
    new Promise((resolve) => {
      answer = resolve;
    }),
  );
  await type("wor");
  await vi.waitFor(() => expect(search).toHaveBeenCalledOnce());
  await type("word");
  await vi.waitFor(() => expect(results()).toHaveLength(1));
  expect(search.mock.calls[0]?.[2]?.abortHandler?.isAborted).toBe(true);
  // The first search ends with no results after the second has already drawn one. If it were still
  // heard, the list would become empty; the timer gives its callbacks time to run.
  answer([]);
  await new Promise((resolve) => setTimeout(resolve));
  expect(results()).toHaveLength(1);
});

test("a failed search shows an error and can be repeated", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  await save("a", 1000, 1);
  // Fails once only, so the repeated search reaches the database.
  search.mockRejectedValueOnce(new Error("no database"));
  await type("word");
  const button = await vi.waitFor(
    () => find(".app-chats-history-content > [role=alert] button") ?? expect.fail(),
  );
  button.click();
  await vi.waitFor(() => expect(results()).toHaveLength(1));
});

test("the search is repeated when a download of the history ends", async () => {
  await type("word");
  // The first search has to end without results before messages are saved. What appears later can
  // then come only from a second search.
  await vi.waitFor(() => expect(find(".app-chats-history-content > .note")).not.toBeNull());
  await save("a", 1000, 2);
  // A rejection is ignored, because the test needs the download to end and not to succeed.
  await fetchHistory("a").catch(() => {});
  await vi.waitFor(() => expect(results()).toHaveLength(2));
});
