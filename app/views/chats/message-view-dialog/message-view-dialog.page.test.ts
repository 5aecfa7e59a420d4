/*
 * Opens the message dialog in a real browser with a message that is put into the store beforehand.
 * One test covers repeated opening and closing, the other the layout of avatar and text. Each test
 * enters an account first and leaves it afterwards.
 */
import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import { showMessageInDialog } from ".";

setDebugLogLevel(0);

beforeEach(async () => {
  await initLang();
  await enter();
});
afterEach(leave);

const dialogs = page.getByRole("dialog");

/**
 * Stores message 5 of chat "g", the id and chat that both tests pass to the dialog.
 */
function storeMessage(): void {
  list({ gid: "g" });
  const about = { gid: "m", cgid: "g", user: 2, date: 1_700_000_000, contentType: "plain" };
  chatMessagesStore.store([{ ...about, id: 5, index: 1, type: "normal", content: "Lunch?" }]);
}

test("a double click on a link to an old message shows it once, and another click shows it again", async () => {
  storeMessage();
  // The second round shows that closing the dialog frees its id. If the id stayed taken, the
  // message wouldn't appear again.
  for (let round = 0; round < 2; round++) {
    showMessageInDialog(5, "g");
    showMessageInDialog(5, "g");
    await expect.element(dialogs.getByText("Lunch?")).toBeVisible();
    expect(dialogs.elements()).toHaveLength(1);
    // A dialog ignores keys that are pressed before it is open.
    await expect.element(dialogs).toHaveClass("in");
    await userEvent.keyboard("{Escape}");
    // Polls, because the dialog may still be in the document just after the key press. The next
    // round must start without it.
    await expect.poll(() => dialogs.elements()).toHaveLength(0);
  }
});

test("the text is beside the avatar, even if no chat has been opened before", async () => {
  storeMessage();
  showMessageInDialog(5, "g");
  const text = dialogs.getByText("Lunch?");
  await expect.element(text).toBeVisible();
  const avatar = dialogs.element().querySelector(".avatar");
  // If there is no avatar, bottom falls back to 0, and the check top < bottom then fails for text
  // inside the viewport instead of passing by accident.
  const { right = 0, bottom = 0 } = avatar?.getBoundingClientRect() ?? {};
  const { left, top } = text.element().getBoundingClientRect();
  // Beside means that the text starts at or after the avatar's right edge and above its bottom
  // edge. Text that wrapped below the avatar would fail the second part.
  expect([left >= right, top < bottom]).toEqual([true, true]);
});
