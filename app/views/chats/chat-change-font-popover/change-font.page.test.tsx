import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { enter, leave } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import { setDebugLogLevel } from "@/utils/debug";
import { ChangeFontView } from ".";

setDebugLogLevel(0);

let user: User;

beforeEach(async () => {
  await initLang();
  user = await enter();
});
afterEach(leave);

test("after several quick changes only the last size is saved, before the next message", async () => {
  const save = vi.spyOn(user.config, "set");
  draw(<ChangeFontView />);
  const slider = stage.querySelector("input");
  for (let move = 0; move < 3; move++) {
    slider?.stepUp();
    slider?.dispatchEvent(new Event("input", { bubbles: true }));
  }
  await vi.waitFor(() => expect(user.config.chatFontSize.size).toBe(18));
  draw(null);
  expect(save).toHaveBeenCalledOnce();
});

test("a size that isn't on the slider is reset to the default when the popover closes", () => {
  user.config.chatFontSize = { size: 17, lineHeight: 1.5 };
  draw(<ChangeFontView />);
  expect(stage.querySelector("input")?.value).toBe("1");
  draw(null);
  expect(user.config.chatFontSize.size).toBe(13);
});
