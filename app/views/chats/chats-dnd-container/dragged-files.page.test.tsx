/*
 * Exercises the drop overlay in a real page by dispatching synthetic drag events and watching what
 * they cause. Before each test, an account with an open and a locked chat is entered, and the chat
 * menu is drawn beside the overlay container. Sending is stubbed, so the tests check calls and the
 * events' cancelled state rather than uploads. An overlay appears only after a file `dragover`, so
 * tests that need it send that event first.
 */
import "@/platform/testing/bridge";
import "@/style/index.css";
import { centreOf } from "@tests/mouse";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import * as messager from "@/components/messager";
import * as sending from "@/core/im/im-ui/send-files-to-chat";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import MenuGroupList from "@/views/chats/menu-group-list";
import ChatsDndContainer from ".";
import "@/views/chats/menu/menu.css";

// With `spy`, the real functions still run but their calls are recorded; the notice test relies on
// that.
vi.mock("@/components/messager", { spy: true });
vi.mock("@/core/im/im-ui/send-files-to-chat", { spy: true });
setDebugLogLevel(0);

beforeEach(async () => {
  await initLang();
  await enter();
  list({ gid: "open", category: "work" }, { gid: "closed", committers: "2" });
  // Replaces the real sending, which the spy alone would still carry out.
  vi.mocked(sending.sendFilesToChat).mockResolvedValue();
  draw(
    <>
      <MenuGroupList />
      <ChatsDndContainer />
    </>,
  );
});
afterEach(async () => {
  vi.clearAllMocks();
  await leave();
});

const FILE = new File(["x"], "a.txt", { type: "text/plain" });

/** Returns whether the window prevents the browser's own action. */
function drag(
  type: "dragover" | "drop",
  target: Element | null | undefined,
  dataType = "Files",
): boolean {
  const dataTransfer = new DataTransfer();
  if (dataType === "Files") dataTransfer.items.add(FILE);
  else dataTransfer.items.add("https://example.com", dataType);
  const about = { bubbles: true, cancelable: true, dataTransfer };
  // `dispatchEvent` returns false only if a listener cancelled the event. A missing target gives
  // undefined, so the result is false here too.
  return target?.dispatchEvent(new DragEvent(type, about)) === false;
}
const overlay = () => vi.waitUntil(() => stage.querySelector(".app-chats-dnd-container"));

test.each([
  ["they are sent to the open chat", "open", 1, 0],
  ["a locked chat shows why they can't be sent", "closed", 0, 1],
])("files dropped on the window: %s", async (_, gid, sent, told) => {
  await openRoute(`#/chats/recents/${gid}`);
  // The overlay has to exist before the drop, because only drops on the overlay itself are taken.
  drag("dragover", stage);
  drag("drop", await overlay());
  expect(sending.sendFilesToChat).toHaveBeenCalledTimes(sent);
  expect(messager.showToast).toHaveBeenCalledTimes(told);
});

test("files dragged over the heading of a category aren't opened by the browser", async () => {
  const heading = stage.querySelector(".heading");
  expect(drag("dragover", heading)).toBe(true);
  expect(drag("drop", heading)).toBe(true);
  await overlay();
});

test("text can be dragged into a text field, but files and links never replace the page", () => {
  for (const type of ["dragover", "drop"] as const) {
    expect(drag(type, stage, "text/plain")).toBe(false);
    expect(drag(type, stage, "text/uri-list")).toBe(true);
    expect(drag(type, stage)).toBe(true);
  }
});

test("files can be dropped while a notice is shown", async () => {
  messager.showMessager("Folders can't be sent.");
  await vi.waitUntil(() => document.querySelector(".messager"));
  drag("dragover", stage);
  const { x, y } = centreOf(await overlay());
  // The topmost element at that point must be the overlay; a notice lying above it would receive
  // the drop instead.
  await expect.poll(() => document.elementFromPoint(x, y)).toBe(await overlay());
});
