import "@/platform/testing/bridge";
import "@/style/index.css";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { showContextMenu } from "@/components/context-menu";
import type { RawValues } from "@/core/db/entity";
import { events } from "@/core/events";
import { chatMessagesListStore } from "@/core/im/chat-messages-list-store";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { sendTextMessage } from "@/core/im/im-server/send-message";
import { getActivatedCacheChatsGID } from "@/core/im/im-ui";
import { onSendContentToChat } from "@/core/im/send-box-bridge";
import { enter, getChat, leave, list, push } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import { scrollIntoView } from "@/utils/html-helper";
import ChatMessages from ".";

setDebugLogLevel(0);

const LAST = 100;
const START = new Date(2026, 2, 11, 9).getTime();
const DAY = 86_400_000;
/** Index of the first message on the second day. */
const MORNING = 88;

const said = (index: number, fields: RawValues = {}): RawValues => ({
  ...{ id: 1000 + index, index, gid: `m${index}`, cgid: "g", user: 2 },
  date: START + index * 1000 + (index < MORNING ? 0 : DAY),
  ...{ type: "normal", contentType: "plain", content: `text ${index}\nsecond line` },
  ...fields,
});

let root: Root;
let page: HTMLElement;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
  list({ gid: "g", lastReadMessageIndex: LAST, lastMessageInfo: said(LAST) });
  const old = Array.from({ length: LAST }, (_, place) => said(place + 1));
  chatMessagesStore.store(old, { putToDatabase: false });
  getActivatedCacheChatsGID("g");
  page = document.body.appendChild(document.createElement("div"));
  Object.assign(page.style, { display: "flex", width: "600px", height: "400px" });
  open();
  await vi.waitFor(() => expect(topOf(LAST)).toBeLessThan(400));
});

afterEach(async () => {
  root.unmount();
  page.remove();
  vi.restoreAllMocks();
  await leave();
});

function open(): void {
  root = createRoot(page);
  root.render(<ChatMessages gid="g" />);
}

/** Opens the chat again as on a device with a touch screen, where the list scrolls natively. */
async function useTouchScreen(): Promise<void> {
  root.unmount();
  Object.assign(window, { ontouchstart: null });
  onTestFinished(() => void Reflect.deleteProperty(window, "ontouchstart"));
  open();
  await vi.waitFor(() => expect(topOf(LAST)).toBeLessThan(400));
}

const findList = (): Element | null => page.querySelector(".scroll-list");
const find = (index: number): Element | null => page.querySelector(`#message-${1000 + index}`);
const topOf = (index: number): number => find(index)?.getBoundingClientRect().top ?? Number.NaN;
/** Unlike `topOf`, never measures between rendering and the correction before the next paint. */
const paintedTopOf = (index: number): Promise<number> =>
  new Promise((resolve) => {
    const sight = new IntersectionObserver(([entry]) => {
      sight.disconnect();
      resolve(entry?.boundingClientRect.top ?? Number.NaN);
    });
    sight.observe(find(index) ?? page);
  });
const jump = (): HTMLElement | null => page.querySelector(".app-message-list-scroll-btn");

async function scroll(distance: number): Promise<void> {
  findList()?.dispatchEvent(new WheelEvent("wheel", { deltaY: distance, bubbles: true }));
  await settle();
}

const frame = () => new Promise((resolve) => requestAnimationFrame(resolve));

/** Waits until all scrolling and animations have ended. */
async function settle(): Promise<void> {
  await new Promise((resolve) => setTimeout(resolve, 100));
  let moves: Animation[];
  do {
    await frame();
    await frame();
    moves = findList()?.getAnimations({ subtree: true }) ?? [];
    await Promise.allSettled(moves.map(({ finished }) => finished));
  } while (moves.length > 0);
}

test("the visible messages keep their position when messages are added above and below", async () => {
  await scroll(-300);
  const read = topOf(LAST - 8);
  expect(read).toBeGreaterThan(0);
  expect(jump()?.textContent).toBe("");

  chatMessagesStore.store([said(LAST + 1), said(LAST + 2)], { putToDatabase: false, isNews: true });
  await vi.waitFor(() => expect(find(LAST + 2)).not.toBeNull());
  await vi.waitFor(() => expect(jump()?.textContent).toBe("2"));
  await settle();
  expect(await paintedTopOf(LAST - 8)).toBeCloseTo(read, 0);

  await chatMessagesListStore.loadMoreList("g");
  await vi.waitFor(() => expect(find(LAST - 35)).not.toBeNull());
  await settle();
  expect(topOf(LAST - 8)).toBeCloseTo(read, 0);

  jump()?.click();
  await settle();
  expect(jump()).toBeNull();
  expect(topOf(LAST + 2)).toBeLessThan(page.getBoundingClientRect().bottom);
});

test("new messages are counted and marked with a line while the user reads older ones", async () => {
  const line = () => page.querySelector(".is-last-read");
  const arrive = async (...messages: RawValues[]) => {
    chatMessagesStore.store(messages, { putToDatabase: false, isNews: true });
    const last = Number(messages.at(-1)?.index);
    await vi.waitFor(() => expect(find(last)).not.toBeNull());
    // Marks the messages as read, as for a user who is looking at the chat.
    chatsStore.muteChatUnreadMessages("g");
  };
  await scroll(-300);
  await vi.waitFor(() => expect(jump()).not.toBeNull());
  await arrive(said(LAST + 1, { user: 1 }));
  await settle();
  expect([jump()?.textContent, line()]).toEqual(["", null]);
  await arrive(said(LAST + 2), said(LAST + 3));
  await vi.waitFor(() => expect(jump()?.textContent).toBe("2"));
  await vi.waitFor(() => expect(line()).toBe(find(LAST + 1)));
  jump()?.click();
  await vi.waitFor(() => expect(line()).toBeNull());
});

test.each([
  ["immediately", (grow: () => void) => grow()],
  ["after the next paint", (grow: () => void) => setTimeout(grow)],
])(
  "the messages also keep their position and date on a touch screen if a new one grows %s",
  async (_, wait) => {
    await useTouchScreen();
    const box = page.querySelector(".scroll-list-classic-container");
    box?.dispatchEvent(new WheelEvent("wheel"));
    box?.scrollBy(0, -300);
    await vi.waitFor(() => expect(jump()).not.toBeNull());
    const read = topOf(LAST - 8);
    expect(page.querySelector(".app-message-list-date-badge")?.textContent).toContain("2026-3-1");
    const sizes = new ResizeObserver(() => {
      wait(() => find(LAST + 2)?.setAttribute("style", "padding-bottom: 24px"));
    });
    sizes.observe(page.querySelector(".app-message-list") as HTMLElement);
    onTestFinished(() => sizes.disconnect());
    const news = [said(LAST + 1), said(LAST + 2)];
    chatMessagesStore.store(news, { putToDatabase: false, isNews: true });
    await vi.waitFor(() => expect(find(LAST + 2)).not.toBeNull());
    await settle();
    expect(await paintedTopOf(LAST - 8)).toBeCloseTo(read, 0);
    jump()?.click();
    await settle();
  },
);

test("the date at the top belongs to the visible messages, also after scrolling far", async () => {
  const day = () => page.querySelector(".app-message-list-date-badge")?.textContent;
  await scroll(-800);
  await expect.poll(day).toContain("2026-3-11");
  jump()?.click();
  await expect.poll(day).toContain("2026-3-12");
});

const LISTS = [
  ["in a list", () => {}],
  ["in a list for touch screens", useTouchScreen],
] as const;

test.each(LISTS)(
  "a distant message is scrolled to the centre, however long the others are: %s",
  async (_, prepare) => {
    await prepare();
    const long = (index: number) =>
      said(index, { content: "line\n".repeat(5 + ((index * 13) % 40)) });
    const old = Array.from({ length: 70 }, (_, place) => long(place + 1));
    chatMessagesStore.store(old, { putToDatabase: false });
    while (!find(1)) await chatMessagesListStore.loadMoreList("g").then(frame);
    await settle();
    const message = find(10);
    if (message) scrollIntoView(message, { behavior: "smooth", block: "center" });
    await settle();
    const { top = 0, height = 0 } = message?.getBoundingClientRect() ?? {};
    const middle = page.getBoundingClientRect().top + page.clientHeight / 2;
    expect(top + height / 2).toBeCloseTo(middle, 0);
    jump()?.click();
    await settle();
  },
);

test.each(LISTS)(
  "a click on the date leads to the beginning of the day: %s",
  async (_, prepare) => {
    await prepare();
    scrollIntoView(find(LAST - 1), { block: "center", ifNeed: false });
    await settle();
    const day = page.querySelector(".app-message-list-date-badge") ?? page;
    await userEvent.click(day);
    await settle();
    const top = page.getBoundingClientRect().top;
    expect(topOf(MORNING)).toBeGreaterThan(top);
    expect(topOf(MORNING)).toBeLessThan(top + 100);
    jump()?.click();
    await settle();
  },
);

test("the times of messages follow a change of the time zone", async () => {
  root.unmount();
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  try {
    open();
    await vi.waitFor(() => expect(page.querySelector(".time")?.textContent).toMatch(/^09:/));
    vi.spyOn(Date.prototype, "getTimezoneOffset").mockReturnValue(-12_345);
    vi.spyOn(Date.prototype, "getHours").mockReturnValue(22);
    vi.advanceTimersByTime(60_000);
    await vi.waitFor(() => expect(page.querySelector(".time")?.textContent).toMatch(/^22:/));
  } finally {
    vi.useRealTimers();
  }
});

/** Adds a send box that only takes the focus. */
function addSendBox() {
  page.className = "app-chat";
  const box = page.appendChild(document.createElement("div"));
  box.className = "app-chat-sendbox-editor";
  box.tabIndex = 0;
  const take = vi.fn(() => box.focus());
  const id = onSendContentToChat("g", take);
  onTestFinished(() => void events.off(id));
  return { box, take };
}

test.each(LISTS)(
  "Page Up scrolls from an empty send box, which keeps the focus, and from nowhere: %s",
  async (_, prepare) => {
    await prepare();
    const { box } = addSendBox();
    box.focus();
    await userEvent.keyboard("{PageUp}");
    await settle();
    expect(jump()).toBeNull();
    box.classList.add("show-placeholder");
    await userEvent.keyboard("{PageUp}");
    await vi.waitFor(() => expect(jump()).not.toBeNull());
    await userEvent.keyboard("{End}");
    await vi.waitFor(() => expect(jump()).toBeNull());
    await userEvent.keyboard("{PageUp}");
    await vi.waitFor(() => expect(jump()).not.toBeNull());
    await userEvent.click(jump() ?? page);
    await vi.waitFor(() => expect(jump()).toBeNull());
    expect(document.activeElement).toBe(box);
    box.blur();
    await userEvent.keyboard("{PageUp}");
    await vi.waitFor(() => expect(jump()).not.toBeNull());
    await userEvent.keyboard("{End}");
    await vi.waitFor(() => expect(jump()).toBeNull());
  },
);

test("a click in the messages leads to the send box if the user writes with an input method", async () => {
  const { box, take } = addSendBox();
  const text = find(LAST)?.querySelector<HTMLElement>(".is-plain-text") ?? page;
  await userEvent.click(text);
  expect(take).not.toHaveBeenCalled();
  window.dispatchEvent(new KeyboardEvent("keydown", { isComposing: true }));
  await userEvent.click(text);
  expect(take).toHaveBeenCalledTimes(1);
  const afterRestart = "/app/components/keys.ts?restarted";
  expect((await import(/* @vite-ignore */ afterRestart)).isInputMethodInUse()).toBe(true);
  await userEvent.click(text, { button: "right" });
  expect(take).toHaveBeenCalledTimes(2);
  await expect.poll(() => document.activeElement?.matches(".contextmenu")).toBe(true);
  // A menu ignores keys until it's open.
  await vi.waitFor(async () => {
    await userEvent.keyboard("{Escape}");
    expect(document.activeElement).toBe(box);
  });
  // Beside the text, this only selects the end of a line.
  await userEvent.dblClick(text.closest(".app-message-body") ?? page, {
    position: { x: 400, y: 10 },
  });
  expect(getSelection()?.isCollapsed).toBe(false);
  expect(document.activeElement).toBe(box);
  // Selected text can still be copied.
  await userEvent.dblClick(text);
  expect(document.activeElement).toBe(findList());
  await userEvent.copy();
  await vi.waitFor(() => expect(document.activeElement).toBe(box));
  // Beside it, there is nothing to copy.
  await userEvent.dblClick(text, { position: { x: text.offsetWidth - 1, y: 1 } });
  expect(document.activeElement).toBe(box);
});

test("a letter leads to the send box, but not while the focus is on another chat in the list", async () => {
  const { box } = addSendBox();
  const row = page.appendChild(document.createElement("a"));
  row.className = "app-menu-chat-item";
  row.tabIndex = 0;
  row.focus();
  await userEvent.keyboard("a");
  expect(document.activeElement).toBe(row);
  row.classList.add("active");
  await userEvent.keyboard("a");
  expect(document.activeElement).toBe(box);
  // An open menu closes.
  const text = find(LAST)?.querySelector(".is-plain-text") ?? page;
  await userEvent.click(text, { button: "right" });
  await expect.poll(() => document.activeElement?.closest(".contextmenu")).toBeTruthy();
  await userEvent.keyboard("a");
  expect(document.activeElement).toBe(box);
  await expect.poll(() => document.querySelector(".contextmenu")).toBeNull();
  showContextMenu({ x: 9, y: 9 }, [{ render: () => <input type="range" id="size" /> }]);
  const slider = () => document.getElementById("size");
  await expect.poll(slider).not.toBeNull();
  slider()?.focus();
  await userEvent.keyboard("a");
  expect(document.activeElement).toBe(box);
});

test("selected text can be copied after it was scrolled out of view", async () => {
  const selection = document.getSelection();
  const textOf = (index: number): Node => find(index)?.querySelector(".is-plain-text") ?? page;
  while (!find(LAST - 60)) await chatMessagesListStore.loadMoreList("g").then(frame);
  scrollIntoView(find(LAST - 50));
  await settle();
  selection?.collapse(textOf(LAST - 50));
  // Drag the selection too far, then back a little.
  for (const index of [LAST - 48, LAST - 49]) {
    selection?.extend(textOf(index), 1);
    await frame();
  }
  jump()?.click();
  await settle();
  expect(selection?.toString()).toContain(`text ${LAST - 50}`);
  selection?.removeAllRanges();
});

test("Tab moves the focus to the newest message, and later to the last focused one", async () => {
  await vi.waitFor(() => expect(find(LAST - 1)).not.toBeNull());
  const bubble = (index: number) => find(index)?.querySelector(".app-message-bubble");
  await vi.waitFor(() => expect(bubble(LAST)).toBeTruthy());
  const list = findList();
  if (list instanceof HTMLElement) list.focus();
  for (const [keys, focused] of [
    ["{Tab}", bubble(LAST)],
    ["{ArrowUp}", bubble(LAST - 1)],
    ["{Shift>}{Tab}{/Shift}", list],
    ["{Tab}", bubble(LAST - 1)],
  ] as const) {
    await userEvent.keyboard(keys);
    expect(document.activeElement).toBe(focused);
  }
});

test("arrow keys move to older messages and scroll a long one into view", async () => {
  const press = () => {
    const event = new KeyboardEvent("keydown", { key: "ArrowUp", bubbles: true, cancelable: true });
    document.activeElement?.dispatchEvent(event);
  };
  const [oldest = 0] = chatMessagesListStore.getList("g").list;
  const long = said(oldest, { content: "line\n".repeat(40) });
  chatMessagesStore.store(long, { putToDatabase: false });
  await vi.waitFor(() => expect(find(oldest)?.clientHeight).toBeGreaterThan(400));
  const bubble = find(oldest + 1)?.querySelector<HTMLElement>(".app-message-bubble");
  bubble?.setAttribute("tabindex", "-1");
  bubble?.focus();
  press();
  await settle();
  const top = page.getBoundingClientRect().top;
  expect(document.activeElement?.getBoundingClientRect().top).toBeCloseTo(top, 0);
  // The end of a list with such a height can't be reached exactly.
  const flow = find(oldest)?.closest<HTMLElement>(".app-message-list");
  if (flow) flow.style.paddingBottom = "0.7px";
  await settle();
  press();
  await vi.waitFor(() => expect(find(oldest - 1)).not.toBeNull());
  jump()?.click();
  await settle();
});

test("expanding and collapsing long code keeps its beginning in place", async () => {
  const code = JSON.stringify({ lang: "text", code: "line\n".repeat(2000) });
  const message = said(LAST + 1, { contentType: "code", content: code });
  chatMessagesStore.store([message], { putToDatabase: false, isNews: true });
  await vi.waitFor(() => expect(find(LAST + 1)).not.toBeNull());
  await settle();
  const { top, bottom } = page.getBoundingClientRect();
  for (const height of [20_000, 0]) {
    find(LAST + 1)
      ?.querySelector<HTMLElement>(".footer")
      ?.click();
    await settle();
    expect(find(LAST + 1)?.clientHeight).toBeGreaterThan(height);
    expect(topOf(LAST + 1)).toBeGreaterThan(top - 20);
    expect(topOf(LAST + 1)).toBeLessThan(bottom);
  }
});

test("collapsing a long message keeps the position of the messages after it", async () => {
  const code = { contentType: "code", content: JSON.stringify({ code: "line\n".repeat(100) }) };
  const long = [said(LAST + 1, { content: "line\n".repeat(100) }), said(LAST + 2, code)];
  const later = Array.from({ length: 20 }, (_, place) => said(LAST + 3 + place));
  chatMessagesStore.store([...long, ...later], { putToDatabase: false, isNews: true });
  await vi.waitFor(() => expect(find(LAST + 22)).not.toBeNull());
  const press = () =>
    find(LAST + 2)
      ?.querySelector<HTMLElement>(".footer")
      ?.click();
  const recall = () =>
    chatMessagesStore.store({ ...long[0], deleted: true }, { putToDatabase: false });
  press();
  await vi.waitFor(() => expect(find(LAST + 2)?.clientHeight).toBeGreaterThan(1000));
  await settle();
  for (const [next, shorten] of [
    [LAST + 3, press],
    [LAST + 2, recall],
  ] as const) {
    await scroll(topOf(next) - page.getBoundingClientRect().top - 300);
    const read = topOf(next);
    const height = find(next - 1)?.clientHeight ?? 0;
    shorten();
    await vi.waitFor(() => expect(find(next - 1)?.clientHeight).toBeLessThan(height / 2));
    await settle();
    expect(topOf(next)).toBeCloseTo(read, 0);
  }
});

test("returning to a chat restores the reading position, however many messages are new", async () => {
  await scroll(-500);
  const read = topOf(LAST - 12);
  expect(read).toBeGreaterThan(0);
  page.style.display = "none";
  const news = Array.from({ length: 150 }, (_, place) => said(LAST + 1 + place));
  for (const message of news) chatMessagesStore.store(message, { putToDatabase: false });
  await vi.waitFor(() => expect(find(LAST + 150)).not.toBeNull());
  expect(find(LAST - 12)).toBeNull();
  page.style.display = "flex";
  await vi.waitFor(() => expect(topOf(LAST - 12)).toBeCloseTo(read, 0));
  jump()?.click();
  await settle();
});

test("messages that were missed without a connection are counted while the user reads older ones", async () => {
  await scroll(-300);
  const read = topOf(LAST - 8);
  vi.spyOn(chatMessagesStore, "getMessagesFromRemote").mockImplementation(async (_, indexes) =>
    chatMessagesStore.store(indexes.map((index) => said(index))),
  );
  list({ gid: "g", lastReadMessageIndex: LAST, lastMessageInfo: said(LAST + 150) });
  // Marks the messages as read, as for a user who is looking at the chat.
  chatsStore.muteChatUnreadMessages("g");
  await vi.waitFor(() => expect(jump()?.textContent).toBe("99+"));
  await vi.waitFor(() => expect(topOf(LAST - 8)).toBeCloseTo(read, 0));
  jump()?.click();
  await settle();
});

test("if the older messages that the user was reading can't be loaded, the newest ones can be read", async () => {
  await scroll(-300);
  vi.spyOn(chatMessagesStore, "getMessagesFromRemote").mockImplementation(async (_, indexes) =>
    chatMessagesStore.store(
      indexes.filter((index) => index > LAST + 125).map((index) => said(index)),
    ),
  );
  list({ gid: "g", lastReadMessageIndex: LAST, lastMessageInfo: said(LAST + 150) });
  await vi.waitFor(() => expect(find(LAST + 130)).not.toBeNull());
  await settle();
  await scroll(-250);
  const read = topOf(LAST + 146);
  chatMessagesStore.store([said(LAST + 151)], { putToDatabase: false, isNews: true });
  await vi.waitFor(() => expect(find(LAST + 151)).not.toBeNull());
  await settle();
  expect(await paintedTopOf(LAST + 146)).toBeCloseTo(read, 0);
  await scroll(1e5);
  expect(jump()).toBeNull();
});

test("the newest messages are also reached after scrolling in an own message that was being sent", async () => {
  await sendTextMessage("line\n".repeat(30), { gid: "g" });
  await settle();
  await scroll(-200);
  const [id = 0] = getChat("g").localMessagesList;
  const sent = chatMessagesStore.peekCacheItem(id)?.plain();
  push("messageSend", { ...sent, id: 1000 + LAST + 1, index: LAST + 1 });
  await vi.waitFor(() => expect(find(LAST + 1)).not.toBeNull());
  await settle();
  expect(jump()).not.toBeNull();
  await scroll(1e5);
  expect(jump()).toBeNull();
});

test("a hidden chat only keeps the messages around the reading position, and restores the others later", async () => {
  while (!find(1)) await chatMessagesListStore.loadMoreList("g").then(frame);
  await scroll(-1e6);
  const read = topOf(10);
  page.style.display = "none";
  await vi.waitFor(() => expect(find(LAST)).toBeNull());
  expect(find(10)).not.toBeNull();
  page.style.display = "flex";
  while (!find(LAST)) expect(await paintedTopOf(10)).toBeCloseTo(read, 0);
  jump()?.click();
  await settle();
  page.style.display = "none";
  await vi.waitFor(() => expect(chatMessagesListStore.getList("g").list.length).toBeLessThan(LAST));
  expect(find(LAST)).not.toBeNull();
});

test("a chat opens at its last position, also if there are new messages", async () => {
  await scroll(-500);
  const read = topOf(LAST - 12);
  expect(read).toBeGreaterThan(0);
  root.unmount();
  chatMessagesStore.store([said(LAST + 1), said(LAST + 2)], { putToDatabase: false, isNews: true });
  await settle();
  open();
  await vi.waitFor(() => expect(topOf(LAST - 12)).toBeCloseTo(read, 0));
});
