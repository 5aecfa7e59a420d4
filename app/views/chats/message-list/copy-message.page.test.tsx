import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { getMenuItemsForContext } from "@/core/context-menu";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { registerIMMenus } from "@/core/im/im-ui/menus";
import { enter, leave, list } from "@/core/im/testing/account";
import platform from "@/platform";
import { setDebugLogLevel } from "@/utils/debug";
import MessageList from ".";

setDebugLogLevel(0);
registerIMMenus();

beforeEach(async () => {
  await enter();
  list({ gid: "g" });
});
afterEach(leave);

test("a reply is copied as it is shown, without the quoted message", async () => {
  const write = vi.spyOn(platform.modules.clipboard, "write").mockReturnValue();
  const about = { cgid: "g", user: 2, date: Date.now(), contentType: "text" };
  const [, answer] =
    chatMessagesStore.store([
      { ...about, id: 1, index: 1, content: "When?" },
      { ...about, id: 2, index: 2, content: "**At** ten", data: { replyTo: 1 } },
    ]) ?? [];
  if (!answer) throw new Error("There is no answer.");
  draw(<MessageList messagesOrIndexes={[answer]} />);
  await vi.waitFor(() => expect(stage.textContent).toMatch(/When\?.*At ten/s));
  const items = getMenuItemsForContext("message.text", { message: answer });
  items.find(({ id }) => id === "message-copy")?.click?.({}, 0, {} as never);
  const html = expect.stringContaining("<strong>At</strong>");
  expect(write).toHaveBeenCalledWith({ text: "At ten", html });
});

test("only the visible part of a long log is laid out, but all of it can be copied, including spaces and empty lines", async () => {
  const write = vi.spyOn(platform.modules.clipboard, "write").mockReturnValue();
  const text = Array.from({ length: 3000 }, (_, line) =>
    line % 7 === 1 ? "" : `  <${line}> http://a.b/${line}`,
  );
  const about = { cgid: "g", user: 2, date: Date.now(), contentType: "plain", id: 3, index: 3 };
  const [log] = chatMessagesStore.store([{ ...about, content: text.join("\n") }]) ?? [];
  if (!log) throw new Error("There is no log.");
  draw(<MessageList messagesOrIndexes={[log]} />);
  await vi.waitFor(() => expect(stage.textContent).toContain("<2999>"));
  const lines = [...stage.querySelectorAll(".app-message-content a")];
  const isLaidOut = (line?: Element) => line?.checkVisibility({ contentVisibilityAuto: true });
  await vi.waitFor(() => expect(isLaidOut(lines.at(-1))).toBe(false));
  expect(isLaidOut(lines[0])).toBe(true);
  const items = getMenuItemsForContext("message.text", { message: log });
  items.find(({ id }) => id === "message-copy")?.click?.({}, 0, {} as never);
  expect(write).toHaveBeenCalledWith(expect.objectContaining({ text: text.join("\n") }));
});
