import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { displayGetRef, displayHide } from "@/components/display";
import { showToast } from "@/components/messager";
import { showAlert, showPrompt } from "@/components/modal";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { chatsStore } from "@/core/im/chats-store";
import { registerIMMenus } from "@/core/im/im-ui/menus";
import { enter, getChat, leave, list, ME, push } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { setLocalConfig } from "@/core/local-config";
import { createUser, getCurrentUser, setCurrentUser } from "@/core/profile";
import { getRoutePathArray } from "@/core/ui/router";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import { delay } from "@/utils/delay";
import "@/components/context-menu";
import "@/style/index.css";
import ChatsCache from "@/views/chats/chats-cache";
import ChatView from ".";

setDebugLogLevel(0);
registerIMMenus();

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  vi.spyOn(console, "error").mockImplementation(() => {});
  await initLang();
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

test("opening a disbanded group whose time has ended opens the next chat instead", async () => {
  list({ gid: "over", dismissDate: 1_000_000_000 }, { gid: "next" });
  const show = (hidden: boolean): void =>
    draw(
      <>
        <div id="appChatsMenuList">
          <div className="app-menu-chat-item" data-gid="next" />
        </div>
        <ChatView chatGid="over" hidden={hidden} />
      </>,
    );
  await openRoute("chats", "recents", "next");
  show(true);
  await openRoute("chats", "recents", "over");
  show(false);
  await vi.waitFor(() => expect(getRoutePathArray()[2]).toBe("next"));
  expect(stage.textContent).toBe("");
});

test("who was writing when a group was disbanded can still copy the text", async () => {
  list({ gid: "open" });
  await openRoute("chats", "recents", "open");
  draw(<ChatView chatGid="open" />);
  await vi.waitFor(() => expect(document.activeElement?.matches(".ProseMirror")).toBe(true));
  await userEvent.keyboard("Shall we meet");
  push("chatDismiss", { gid: "open", dismissDate: Date.now() });
  const text = () => stage.querySelector(".app-chat-locked .user-selectable")?.textContent;
  await vi.waitFor(() => expect(text()).toBe("Shall we meet"));
});

test("messages can be sent to an existing colleague, whatever the record of the chat says", async () => {
  const gid = `${ME}&2`;
  list({ gid, type: "one2one", theOtherMemberID: 2 });
  getChat(gid).isDeleted = true;
  const store = vi.spyOn(chatsStore, "store");
  draw(<ChatView chatGid={gid} />);
  await vi.waitFor(() => expect(getChat(gid).isDeleted).toBe(false));
  expect(stage.querySelector(".app-chat-locked")).toBeNull();
  expect(stage.querySelector("[contenteditable=true]")).not.toBeNull();
  expect(store).toHaveBeenCalledOnce();
});

test("a chat with a colleague without any messages still opens after a login", async () => {
  const before = createUser({ server: "https://a.b", account: "before" });
  before.id = 3;
  setCurrentUser(before);
  draw(<ChatsCache activeChatId={`${ME}&2`} />);
  await enter();
  list({ gid: "other" });
  await vi.waitFor(() => expect(stage.querySelector(".app-chat-title")?.textContent).toBe("Tom"));
});

test("each user has their own height of the send box, also in a group that two users of this computer share", async () => {
  const key = (id: number) => `local.chat.sendbox.height.${id}`;
  setLocalConfig({ [key(ME)]: 300, [key(3)]: 200 });
  list({ gid: "both" });
  await openRoute("chats", "recents", "both");
  draw(<ChatsCache activeChatId="both" />);
  const seam = () => stage.querySelector<HTMLElement>(".app-chat:not(.hidden) [role=separator]");
  await vi.waitFor(() => expect(seam()?.ariaValueNow).toBe("300"));
  const press = new KeyboardEvent("keydown", { key: "ArrowUp", bubbles: true });
  seam()?.dispatchEvent(press);
  await vi.waitFor(() => expect(seam()?.ariaValueNow).toBe("310"));
  const next = createUser({ server: "https://a.b", account: "next" });
  next.id = 3;
  setCurrentUser(next);
  await vi.waitFor(() => expect(seam()?.ariaValueNow).toBe("200"));
});

test("after logging in again, the user can continue to type without a click", async () => {
  list({ gid: "open" });
  await openRoute("chats", "recents", "open");
  draw(<ChatView chatGid="open" />);
  const editor = () => stage.querySelector<HTMLElement>("[contenteditable=true]");
  await vi.waitFor(() => expect(editor()).not.toBeNull());
  getCurrentUser()?.markUnverified();
  editor()?.blur();
  await delay(20);
  expect(document.activeElement).toBe(document.body);
  getCurrentUser()?.endLogin(true);
  await vi.waitFor(() => expect(document.activeElement).toBe(editor()));
});

test("enabling Markdown keeps the text and the focus", async () => {
  list({ gid: "open" });
  await openRoute("chats", "recents", "open");
  draw(<ChatView chatGid="open" />);
  await expect.poll(() => document.activeElement?.matches("[contenteditable=true]")).toBe(true);
  const { activeElement: editor } = document;
  await page.getByRole("button", { name: /Markdown/ }).click();
  expect(getCurrentUser()?.config.sendMarkdown).toBe(true);
  expect(document.activeElement).toBe(editor);
});

test("the default send box leaves most of a small window to the messages", async () => {
  stage.style.height = "510px";
  setLocalConfig({ [`local.chat.sendbox.height.${ME}`]: 0 });
  list({ gid: "open" });
  draw(<ChatView chatGid="open" />);
  const height = () => stage.querySelector(".app-chat-sendbox")?.getBoundingClientRect().height;
  await vi.waitFor(() => expect(height()).toBeCloseTo(170, 0));
  stage.querySelector<HTMLElement>("[aria-orientation=horizontal]")?.focus();
  await userEvent.keyboard("{ArrowUp}");
  expect(height()).toBe(180);
});

test("a recalled message is deselected, and ending the selection restores the focus", async () => {
  list({ gid: "open" });
  const about = { cgid: "open", user: 2, contentType: "plain", date: Date.now() };
  const said = [7, 8, 9].map((id) => ({
    ...about,
    id,
    index: id,
    gid: `m${id}`,
    content: `${id}`,
  }));
  chatMessagesStore.store(said);
  await openRoute("chats", "recents", "open");
  draw(<ChatView chatGid="open" />);
  await expect.poll(() => document.activeElement?.matches("[contenteditable=true]")).toBe(true);
  await userEvent.keyboard("half");
  const bubble = (id: number) =>
    stage.querySelector<HTMLElement>(`.app-message-bubble[data-id="${id}"]`);
  await expect.poll(() => bubble(9)).not.toBeNull();
  bubble(9)?.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true }));
  await page.getByRole("menuitem", { name: lang.string("common.multiSelection") }).click();
  await userEvent.click(bubble(7) ?? stage);
  await userEvent.keyboard(" a"); // scrolls
  const count = () => stage.querySelector(".app-chat-selection [role=status]")?.textContent;
  await expect.poll(count).toContain("(2)");
  chatMessagesStore.store({ ...said[2], deleted: true });
  await expect.poll(count).toContain("(1)");
  await userEvent.click(stage.querySelector(".app-chat-selection [role=status]") ?? stage);
  expect(count()).toContain("(1)");
  await userEvent.keyboard("{Escape}");
  await expect.poll(() => document.activeElement?.matches("[contenteditable=true]")).toBe(true);
  await userEvent.keyboard(" done");
  expect(document.activeElement?.textContent).toBe("half done");
});

test("a chat that the user leaves right after Enter sends its message, but doesn't open again", async () => {
  list({ gid: "left" }, { gid: "next" });
  await openRoute("chats", "recents", "left");
  draw(<ChatView chatGid="left" />);
  await expect.poll(() => document.activeElement?.matches("[contenteditable=true]")).toBe(true);
  await userEvent.keyboard("hello");
  const enterKey = new KeyboardEvent("keydown", { key: "Enter", bubbles: true, cancelable: true });
  document.activeElement?.dispatchEvent(enterKey);
  await openRoute("chats", "recents", "next");
  await expect.poll(() => getChat("left").localMessagesList).toHaveLength(1);
  expect(getRoutePathArray()[2]).toBe("next");
});

test("after a click beside the messages, typing goes on in the send box", async () => {
  await page.viewport(1000, 750);
  list({ gid: "open" });
  await openRoute("chats", "recents", "open");
  draw(<ChatView chatGid="open" />);
  const find = (selector: string) => stage.querySelector(selector);
  await expect.poll(() => document.activeElement?.matches("[contenteditable=true]")).toBe(true);
  const kept = () => [document.activeElement, find(".app-message-list")];
  const before = kept();
  for (const isShown of [true, false]) {
    await userEvent.click(find("[data-id=chat-sidebar]") ?? stage);
    await vi.waitFor(() => expect(find(".app-chat-sidebar") !== null).toBe(isShown));
    if (isShown) await userEvent.click(find(".app-chat-sidebar [role=tab]:last-child") ?? stage);
    expect(kept()).toEqual(before);
  }
  // The middle is beside the buttons.
  await userEvent.click(find(".app-chat-sendbox-toolbar") ?? stage);
  expect(kept()).toEqual(before);
  // As after a search.
  (document.activeElement as HTMLElement).blur();
  await userEvent.click(find(".app-chat-sendbox-toolbar") ?? stage);
  expect(kept()).toEqual(before);
  showToast("Saved");
  await userEvent.click(page.getByText("Saved"));
  expect(kept()).toEqual(before);
  const film = Object.assign(document.createElement("video"), { controls: true });
  find(".app-message-list")?.append(film);
  for (const keys of [" a", " b"]) {
    await userEvent.click(film);
    await userEvent.keyboard(keys);
  }
  expect(kept()).toEqual(before);
  expect(document.activeElement?.textContent).toBe("a b");
  // The browser only drags a link if its press isn't cancelled.
  const link = document.createElement("a");
  find(".app-message-list")?.append(link);
  const press = new MouseEvent("mousedown", { bubbles: true, cancelable: true });
  expect(link.dispatchEvent(press)).toBe(true);
  // Without a caret, typed text would be lost.
  find(".Resizer")?.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
  expect(getSelection()?.rangeCount).toBe(1);
});

test("after a click on a message that imitates the send box and a dialog, typing goes on in the send box", async () => {
  const content = `<i class="app-chat-sendbox-editor hidden"></i><b class="display"><button>click</button></b>`;
  const message = { id: 7, index: 1, gid: "m", cgid: "open", user: 2, date: Date.now(), content };
  list({ gid: "open", lastMessageInfo: message });
  chatMessagesStore.store([{ ...message, type: "normal", contentType: "text" }]);
  await openRoute("chats", "recents", "open");
  draw(<ChatView chatGid="open" />);
  await expect.poll(() => document.activeElement?.matches("[contenteditable=true]")).toBe(true);
  const box = document.activeElement;
  await userEvent.click(page.getByText("click"));
  await userEvent.keyboard("a");
  expect(box?.textContent).toBe("a");
  // An imitated menu doesn't close what is shown.
  showToast("Not sent", { id: "unread" });
  await expect.element(page.getByText("Not sent")).toBeVisible();
  const button = page.getByText("click").element() as HTMLElement;
  button.parentElement?.classList.add("popover");
  button.focus();
  await userEvent.keyboard("b");
  expect(box?.textContent).toBe("ab");
  expect(displayGetRef("unread")?.isShow).toBe(true);
});

test("a click beside a dialog or its alert doesn't take the cursor from the dialog", async () => {
  list({ gid: "open" });
  draw(<ChatView chatGid="open" />);
  showPrompt("Name", "", { id: "prompt" });
  await expect.poll(() => document.activeElement?.matches("#prompt input")).toBe(true);
  const clickBeside = () => userEvent.click(stage, { position: { x: 9, y: 99 }, force: true });
  await clickBeside();
  expect(document.activeElement?.matches("#prompt input")).toBe(true);
  showAlert("A name is missing", { id: "alert" });
  await expect.poll(() => displayGetRef("alert")?.isShow).toBe(true);
  await clickBeside();
  displayHide("alert");
  expect(document.activeElement?.matches("#prompt input")).toBe(true);
  displayHide("prompt");
});

test("where nobody can write, a space after a click on a button doesn't press it again", async () => {
  await page.viewport(1000, 750);
  list({ gid: "over", dismissDate: Date.now() });
  await openRoute("chats", "recents", "over");
  draw(<ChatView chatGid="over" />);
  await expect.poll(() => stage.querySelector("[data-id=chat-sidebar]")).not.toBeNull();
  await userEvent.click(stage.querySelector("[data-id=chat-sidebar]") ?? stage);
  await expect.poll(() => stage.querySelector(".app-chat-sidebar")).not.toBeNull();
  const messages = stage.querySelector(".app-chat-messages");
  for (const clicked of [null, messages]) {
    if (clicked) await userEvent.click(clicked);
    await userEvent.keyboard(" ");
    expect(document.activeElement).toBe(messages);
    expect(messages?.matches(":focus-visible")).toBe(false);
  }
  expect(stage.querySelector(".app-chat-sidebar")).not.toBeNull();
});

test("the chat lists show what was begun when the user leaves the chat, not at the next click", async () => {
  list({ gid: "open" }, { gid: "next" });
  await openRoute("chats", "recents", "open");
  draw(<ChatView chatGid="open" />);
  await expect.poll(() => document.activeElement?.matches("[contenteditable=true]")).toBe(true);
  await userEvent.keyboard("half");
  await userEvent.click(stage.querySelector(".app-chat-messages") ?? stage);
  expect(getChat("open").draft).toBeFalsy();
  await openRoute("chats", "recents", "next");
  expect(getChat("open").draft).toBe("half");
});

test("what is typed after a click on text belongs to the message that was begun, also a space that could scroll the list", async () => {
  stage.style.height = "510px";
  list({ gid: "open" });
  const content = "line\n".repeat(90);
  const message = { id: 7, gid: "m7", cgid: "open", user: 2, index: 7, contentType: "plain" };
  chatMessagesStore.store([{ ...message, content, date: Date.now() }]);
  await openRoute("chats", "recents", "open");
  draw(<ChatView chatGid="open" />);
  const editor = () => stage.querySelector("[contenteditable=true]");
  await expect.poll(() => document.activeElement === editor()).toBe(true);
  await userEvent.keyboard("half");
  await userEvent.click(stage.querySelector(".app-chat-messages") ?? stage);
  await userEvent.keyboard("{PageUp}");
  await expect.poll(() => stage.querySelector(".app-message-list-scroll-btn")).not.toBeNull();
  await userEvent.keyboard(" done");
  expect(editor()?.textContent).toBe("half done");
  // As after a click on a colleague's number in the sidebar.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard(" at last");
  expect(editor()?.textContent).toBe("half done at last");
});
