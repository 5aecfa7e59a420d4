import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { type CommandContext, executeCommandWithContext } from "@/core/commander";
import { onSendContentToChat } from "@/core/im/send-box-bridge";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { openRoute } from "@/core/ui/testing/open-route";
import { setDebugLogLevel } from "@/utils/debug";
import registerUICommands from ".";

setDebugLogLevel(0);
registerUICommands(lang);

const box = vi.fn();
onSendContentToChat("a", box);
const FORM = {
  title: "Day off",
  inputs: [
    { name: "day", type: "text", required: true },
    { name: "reason", type: "text", value: "trip" },
  ],
};

beforeEach(async () => {
  await initLang();
  await enter();
  box.mockClear();
  list({ gid: "a" }, { gid: "closed", archiveDate: 5 });
  await openRoute("chats", "recents", "a");
});
afterEach(leave);

const openForm = (context: CommandContext) =>
  executeCommandWithContext(
    "openFormAndSendToServerBySendbox",
    context,
    JSON.stringify(FORM),
    "day-off",
  );
const dialog = page.getByRole("dialog");

test.each<[string, CommandContext, object]>([
  ["belongs to a message are added to the send box", { fromContent: true }, { isApart: true }],
  ["belongs to the client are sent immediately", {}, { send: true, clear: true }],
])("answers to a form that %s", async (_, context, options) => {
  const bubble = document.createElement("div");
  bubble.className = "app-message-bubble";
  bubble.dataset.id = "77";
  await openForm({ ...context, targetElement: bubble });
  const day = dialog.getByRole("textbox").first();
  await userEvent.click(day);
  await userEvent.keyboard("{Enter}");
  expect(box).not.toHaveBeenCalled();
  await userEvent.fill(day, "5 May");
  await userEvent.keyboard("{Enter}{Enter}");
  await expect.poll(() => box.mock.calls.length).toBe(1);
  const content = "day-off day=5 May&reason=trip&messageId=77";
  expect(box).toHaveBeenCalledWith({ content, cgid: "a", ...options });
  await expect.poll(() => dialog.elements()).toEqual([]);
});

test("a form isn't shown if its answers couldn't be sent", async () => {
  await openRoute("chats", "recents", "closed");
  await openForm({ fromContent: true });
  await expect.element(page.getByText(lang.string("chat.committers.blocked"))).toBeVisible();
  expect(dialog.elements()).toEqual([]);
});
