import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test } from "vitest";
import { page } from "vitest/browser";
import { enter, leave } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import { showCreateChatDialog } from ".";

setDebugLogLevel(0);

beforeEach(async () => {
  await initLang();
  await enter();
});
afterEach(leave);

test("a double click opens one dialog, and the next click opens it again", async () => {
  const dialogs = page.getByRole("dialog");
  for (let round = 0; round < 2; round++) {
    const asked = [showCreateChatDialog(), showCreateChatDialog()];
    await expect.element(dialogs).toBeVisible();
    expect(dialogs.elements()).toHaveLength(1);
    await dialogs.getByText(lang.string("common.cancel")).click();
    await Promise.all(asked);
  }
});
