import "@/platform/testing/bridge";
import "@/style/index.css";
import { failToLoadPicture } from "@tests/broken-picture";
import { createRoot, type Root } from "react-dom/client";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { loadEmoji } from "@/components/emoji";
import { events } from "@/core/events";
import { ChatMessage } from "@/core/im/chat-message";
import { createNotificationMessage } from "@/core/im/chat-message/notification-message";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { onSendContentToChat } from "@/core/im/send-box-bridge";
import { enter, leave, list, ME } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { LangContext } from "@/core/lang/lang-context";
import { getCurrentUser } from "@/core/profile";
import { socket } from "@/core/server/app-socket";
import { setDebugLogLevel } from "@/utils/debug";
import ChatControlsContext from "@/views/chats/chat-controls";
import { chatControls } from "@/views/chats/chat-controls/controls";
import HistoryWindowContext from "@/views/chats/history-window-context";
import SelectionContext, { MessageChoice } from "@/views/chats/selection-context";
import MessageList from ".";

setDebugLogLevel(0);

let root: Root;
let page: HTMLElement;
let id = 100;

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  await initLang();
  await enter();
  page = document.body.appendChild(document.createElement("div"));
  page.style.width = "600px";
  root = createRoot(page);
});

afterEach(async () => {
  root.unmount();
  page.remove();
  vi.restoreAllMocks();
  await leave();
});

function write(contentType: string, content: unknown, fields: object = {}): ChatMessage {
  id++;
  const date = Date.now();
  return new ChatMessage({
    id,
    index: id,
    cgid: "g",
    user: 2,
    date,
    contentType,
    content,
    ...fields,
  });
}

const find = (message: ChatMessage): Element | null =>
  page.querySelector(`:scope .app-message-list > #message-${message.id}`);

test("malicious messages are shown as harmless text in their own area", async () => {
  const attack = "window.attacked = true";
  const cover = '<div class="affix" style="position:fixed;inset:0;z-index:9999">cover</div>';
  const messages = [
    write("text", `<script>${attack}</script><img src="x" onerror="${attack}">**script**`),
    write("text", `[link](javascript:${attack})`),
    write("text", `${cover}`),
    write("text", '<p id="message-1" class="app-message-divider">divider</p>'),
    write(
      "code",
      JSON.stringify({ lang: `"><script>${attack}</script>`, code: "</code></pre><b>" }),
    ),
    write("file", JSON.stringify({ id: 7, name: `<img src=x onerror="${attack}">.txt`, size: 5 })),
    write("image", JSON.stringify({ type: "base64", content: "file:///etc/passwd" })),
    write("object", JSON.stringify({ type: "url", url: `javascript:${attack}` })),
    write("object", "{broken"),
    write("plain", "line\n".repeat(10_000)),
    write("plain", `${"\n".repeat(4000)}end`),
    write("text", '<p style="height: 9999999px">high</p>'),
    write("object", `{"type":"unknown","text":"${"word ".repeat(50_000)}"}`),
  ];
  root.render(<MessageList messagesOrIndexes={messages} />);
  await vi.waitFor(() => expect(messages.map(find)).not.toContain(null));
  await failToLoadPicture();

  expect("attacked" in window).toBe(false);
  expect(page.querySelector("script, [onerror], [href^=javascript]")).toBeNull();
  expect(page.querySelector('[src^="file:"]')).toBeNull();
  expect(document.getElementById("message-1")).toBeNull();
  const covering = page.querySelector(".affix")?.getBoundingClientRect();
  const own = messages[2] && find(messages[2])?.getBoundingClientRect();
  expect(covering?.height).toBeLessThanOrEqual(own?.height ?? 0);
  // Short enough to scroll past with a few turns of the mouse wheel.
  expect(page.offsetHeight).toBeLessThan(14_000);
});

test("a long text is shown as a whole; of a much longer one, a button shows the rest", async () => {
  const [long, longer] = [write("text", "- a\n".repeat(600)), write("plain", "a\n".repeat(5000))];
  root.render(<MessageList messagesOrIndexes={[long, longer]} />);
  await vi.waitFor(() => expect(page.querySelectorAll(".app-message-rest")).toHaveLength(1));
  const heightOf = (message: ChatMessage) =>
    find(message)?.querySelector(".app-message-content")?.clientHeight ?? 0;
  expect(heightOf(long)).toBeGreaterThan(600 * 15);
  expect(heightOf(longer)).toBeLessThan(4000);
  await userEvent.click(page.querySelector(".app-message-rest") ?? page);
  expect(heightOf(longer)).toBeGreaterThan(5000 * 15);
});

test("a long line of code doesn't make the chat wider, and its copy button stays visible", async () => {
  const code = `call(${"argument, ".repeat(50)})`;
  const messages = [
    write("code", JSON.stringify({ code })),
    createNotificationMessage({ id: 9, content: `\`\`\`\n${code}\n\`\`\``, contentType: "text" }),
  ];
  page.style.width = "450px";
  root.render(<MessageList messagesOrIndexes={messages} />);
  await vi.waitFor(() => expect(page.querySelectorAll("pre")).toHaveLength(2));
  const { right } = page.getBoundingClientRect();
  for (const content of page.querySelectorAll(".app-message-content")) {
    expect(content.getBoundingClientRect().right).toBeLessThan(right);
  }
});

test("an error in one message doesn't affect the others", async () => {
  const [before, broken, after] = [
    write("plain", "before"),
    write("plain", "x"),
    write("plain", "after"),
  ];
  vi.spyOn(broken as ChatMessage, "isBroadcast", "get").mockImplementation(() => {
    throw new Error("broken record");
  });
  root.render(<MessageList messagesOrIndexes={[before, broken, after]} />);
  await vi.waitFor(() => expect(page.querySelectorAll(".error-panel")).toHaveLength(1));
  expect(page.textContent).toMatch(/before.*after/s);
});

test("content that this version doesn't support is shown as text", async () => {
  root.render(<MessageList messagesOrIndexes={[write("poll", "Lunch at **one**?")]} />);
  await vi.waitFor(() => expect(page.querySelector("strong")?.textContent).toBe("one"));
});

test("the context menu belongs to the clicked message, not to one that its text imitates", async () => {
  const fake = write("text", '<b class="app-message-bubble" data-id="7">not mine</b>');
  const showMenu = vi.fn();
  root.render(<MessageList messagesOrIndexes={[fake]} bubbleContextMenu={showMenu} />);
  await vi.waitFor(() => expect(page.querySelector("b")).not.toBeNull());
  page.querySelector("b")?.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true }));
  expect(showMenu.mock.calls[0]?.[1]).toBe(fake.id);
});

test("messages and their menus can be reached with the keyboard", async () => {
  const cover = '<div class="app-message-bubble" data-id="1">x</div>';
  const messages = [write("plain", "one"), write("text", cover), write("plain", "three")];
  const openMenu = vi.fn();
  root.render(<MessageList messagesOrIndexes={messages} bubbleContextMenu={openMenu} />);
  await vi.waitFor(() => expect(messages.map(find)).not.toContain(null));
  page.querySelector<HTMLElement>(".name")?.focus();
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{ArrowDown}{ArrowDown}{ArrowUp}{Enter}");
  expect(openMenu.mock.calls.map(([, id]) => id)).toEqual([messages[1]?.id]);
});

test("while messages are being selected, clicks and keys only change the selection", async () => {
  const follow = vi.fn((event: Event) => event.preventDefault());
  document.addEventListener("click", follow);
  const [link, file, unsent] = [
    write("text", "[a page](https://example.com)"),
    write("file", JSON.stringify({ id: 7, name: "notes.txt", size: 5 })),
    write("plain", "still here", { id: Number.MAX_SAFE_INTEGER - 1 }),
  ] as const;
  const choice = new MessageChoice([link.id]);
  root.render(
    <SelectionContext value={{ choice }}>
      <MessageList messagesOrIndexes={[link, file, unsent]} bubbleContextMenu />
    </SelectionContext>,
  );
  await vi.waitFor(() => expect(page.querySelectorAll("[role=checkbox]")).toHaveLength(2));
  // Links ignore the mouse here, but can still be activated with the keyboard.
  page.querySelector<HTMLElement>("a[href], [data-url]")?.click();
  await userEvent.click(page.querySelector(".app-message-content-file") as Element, {
    force: true,
  });
  expect([...choice.chosen]).toEqual([file.id]);
  page.querySelector<HTMLElement>(".name")?.focus();
  await userEvent.keyboard("{ArrowDown} ");
  expect(choice.chosen).toContain(link.id);
  expect(find(link)?.querySelector("[role=checkbox]")?.ariaChecked).toBe("true");
  document.removeEventListener("click", follow);
  expect(follow).not.toHaveBeenCalled();
});

test("lists of extensions control the selection themselves", async () => {
  const [first, second] = [write("text", "[a page](https://example.com)"), write("plain", "two")];
  const onClickMultiSelection = vi.fn();
  const chosen = new Set([second.id]);
  const itemProps = { selection: true, chosen, onClickMultiSelection };
  root.render(<MessageList messagesOrIndexes={[first, second]} listItemProps={itemProps} />);
  await vi.waitFor(() => expect(page.querySelectorAll("[aria-checked=true]")).toHaveLength(1));
  expect(find(second)?.querySelector("[aria-checked=true]")).not.toBeNull();
  page.querySelector<HTMLElement>("a[href], [data-url]")?.click();
  expect(onClickMultiSelection.mock.calls).toEqual([[first.id]]);
});

test('dates such as "today" are updated at midnight', async () => {
  vi.useFakeTimers({ toFake: ["Date", "setInterval", "clearInterval"] });
  const divider = () => page.querySelector(".app-message-divider")?.textContent;
  try {
    root.render(<MessageList messagesOrIndexes={[write("plain", "good night")]} />);
    await vi.waitFor(() => expect(divider()).toContain(lang.string("time.today")));
    vi.advanceTimersByTime(86_400_000);
    await vi.waitFor(() => expect(divider()).toContain(lang.string("time.yesterday")));
  } finally {
    vi.useRealTimers();
  }
});

test("the name of the server's bot changes with the language", async () => {
  const messages = [write("plain", "hello", { user: 0 })];
  const { name = "", data } = lang;
  for (const [langName, bot] of [
    ["en", "Tavrix bot"],
    ["vi", "Bot Tavrix"],
  ] as const) {
    lang.change(langName, { ...data, "common.tavobot": bot });
    root.render(
      <LangContext value={{ lang, langName }}>
        <MessageList messagesOrIndexes={messages} />
      </LangContext>,
    );
    await vi.waitFor(() => expect(page.querySelector(".name")?.textContent).toBe(bot));
  }
  lang.change(name, data);
});

test("each day has one date, also while an own message in between waits for the server's reply", async () => {
  list({ gid: "g" });
  const shown = [write("plain", "one"), write("plain", "mine"), write("plain", "three")];
  const indexes = shown.map(({ index }) => index);
  const arrived = shown.filter((_, place) => place !== 1);
  chatMessagesStore.store(arrived, { putToDatabase: false });
  root.render(<MessageList cgid="g" messagesOrIndexes={indexes} />);
  await vi.waitFor(() => expect(page.querySelectorAll(".app-message-bubble")).toHaveLength(2));
  expect(page.querySelectorAll(".app-message-divider")).toHaveLength(1);
});

test.each([
  ["can be edited and sent again", {}, 1],
  [
    "can't be edited where the user isn't allowed to speak any more",
    { archiveDate: 1_700_000_000 },
    0,
  ],
])("a message recalled by the user %s", async (_, about, count) => {
  list({ gid: "g", ...about });
  const recalled = write("plain", "", { user: ME, deleted: true, contentBackup: "a slip" });
  root.render(
    <ChatControlsContext value={chatControls}>
      <MessageList messagesOrIndexes={[recalled]} />
    </ChatControlsContext>,
  );
  await vi.waitFor(() => expect(page.querySelector(".app-message-ribbon")).not.toBeNull());
  expect(page.querySelectorAll(".app-message-ribbon a")).toHaveLength(count);
});

test("a recalled message is edited with its emoji and mentions", async () => {
  list({ gid: "g" });
  await loadEmoji();
  const box = vi.fn();
  const stop = onSendContentToChat("g", box);
  const contentBackup = "Hi [@Tom (Berlin)](@#7), :smile:\n`:cry: a:id:5`";
  chatControls.reedit(write("plain", "", { user: ME, deleted: true, contentBackup }));
  events.off(stop);
  expect(box.mock.calls).toMatchObject([[{ content: "Hi [@Tom (Berlin)](@#7), 😄\n`😢 a:id:5`" }]]);
});

test("a message recalled by an application names the application", async () => {
  const about = { id: 9, content: "x", deleted: true, sender: { id: "ci", name: "Build server" } };
  root.render(<MessageList messagesOrIndexes={[createNotificationMessage(about)]} />);
  const text = lang.format("chat.message.retracted", "Build server");
  await vi.waitFor(() => expect(page.textContent).toContain(text));
});

test("a quoted message that is only on the server appears after the reconnect", async () => {
  list({ gid: "g" });
  const ask = vi.spyOn(socket, "sendAndListen").mockRejectedValue(new Error("no line"));
  root.render(
    <MessageList messagesOrIndexes={[write("plain", "yes", { data: { replyTo: 7 } })]} />,
  );
  await vi.waitFor(() =>
    expect(ask).toHaveBeenCalledWith(expect.objectContaining({ method: "messageGetList" })),
  );
  ask.mockResolvedValue([{ ...write("plain", "really?").plain(), id: 7, index: 7 }]);
  const user = getCurrentUser();
  await vi.waitFor(() => {
    if (user) events.emit("server.user.reconnect", user);
    expect(page.textContent).toContain("really?");
  });
});

test("a quoted message disappears when it is recalled", async () => {
  list({ gid: "g" });
  const slip = write("plain", "a slip");
  chatMessagesStore.store(slip, { putToDatabase: false });
  const answer = write("plain", "what?", { data: { replyTo: slip.id } });
  root.render(<MessageList messagesOrIndexes={[answer]} />);
  await vi.waitFor(() => expect(page.textContent).toContain("a slip"));
  chatMessagesStore.store({ ...slip.plain(), deleted: true }, { putToDatabase: false });
  await vi.waitFor(() => expect(page.textContent).not.toContain("a slip"));
  expect(page.textContent).toContain("what?");
});

test("quoted messages have about the size that was chosen for the text, also within a quote", async () => {
  list({ gid: "g" });
  const first = write("plain", "really?");
  const second = write("plain", "yes", { data: { replyTo: first.id } });
  chatMessagesStore.store([first, second], { putToDatabase: false });
  const answer = write("plain", "good", { data: { replyTo: second.id } });
  root.render(<MessageList className="use-font-size-36" messagesOrIndexes={[answer]} />);
  await vi.waitFor(() => expect(page.textContent).toContain("really?"));
  const quotes = page.querySelectorAll<HTMLElement>(".app-message-replied > .app-message-content");
  const [inner = 0, outer] = Array.from(quotes, ({ offsetHeight }) => offsetHeight);
  expect(inner).toBeGreaterThan(36);
  expect(inner).toBe(outer);
});

test("a right click on a quote isn't about the message around it, and reaches the window", async () => {
  list({ gid: "g" });
  const quoted = write("plain", "really?");
  chatMessagesStore.store(quoted, { putToDatabase: false });
  const answer = write("plain", "yes", { data: { replyTo: quoted.id } });
  const showMenu = vi.fn();
  root.render(<MessageList messagesOrIndexes={[answer]} bubbleContextMenu={showMenu} />);
  await vi.waitFor(() => expect(page.textContent).toContain("really?"));
  const handle = vi.fn();
  window.addEventListener("contextmenu", handle, { once: true });
  const content = page.querySelector(".app-message-replied .app-message-content");
  content?.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true }));
  expect(handle).toHaveBeenCalled();
  expect(showMenu).not.toHaveBeenCalled();
});

test.each([
  ["marks", false, 1],
  ["doesn't mark in the history", true, 0],
])("an event of the last read chat %s where new messages begin", async (_, isHistory, count) => {
  const event = write("text", "Tom has joined", { type: "broadcast" });
  list({ gid: "g", lastReadMessageIndex: event.index, lastMessageIndex: event.index + 1 });
  root.render(
    <HistoryWindowContext value={isHistory}>
      <MessageList messagesOrIndexes={[event]} />
    </HistoryWindowContext>,
  );
  await vi.waitFor(() => expect(page.textContent).toContain("Tom has joined"));
  expect(page.querySelectorAll(".is-last-read")).toHaveLength(count);
});
