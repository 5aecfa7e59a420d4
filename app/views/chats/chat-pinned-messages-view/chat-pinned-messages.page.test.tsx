import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { RawValues } from "@/core/db/entity";
import { chatMessagesStore } from "@/core/im/chat-messages-store";
import { enter, leave, list } from "@/core/im/testing/account";
import { initLang } from "@/core/lang";
import { setDebugLogLevel } from "@/utils/debug";
import ChatPinnedMessagesView from ".";

setDebugLogLevel(0);

beforeEach(async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await initLang();
  await enter();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const pin = (...pinnedMessages: readonly number[]): void => list({ gid: "g", pinnedMessages });

function say(...ids: readonly number[]): void {
  const write = (id: number): RawValues => ({ id, index: id, gid: `m${id}`, cgid: "g", user: 2 });
  const messages = ids.map((id) => ({ ...write(id), contentType: "plain", content: `text ${id}` }));
  chatMessagesStore.store(messages, { putToDatabase: false });
}

const shown = (): string => {
  const page = stage.querySelector<HTMLElement>(".pager")?.title ?? "";
  return `${stage.textContent.trim()} ${page}`.trim();
};

test("the newest pinned message is shown first, also after one was pinned and unpinned", async () => {
  pin(1, 2, 3);
  say(1, 2, 3, 4);
  draw(<ChatPinnedMessagesView gid="g" />);
  expect(shown()).toBe("text 3 3/3");
  const [older, newer] = stage.querySelectorAll<HTMLElement>(".pager button");
  expect(newer?.getAttribute("aria-disabled")).toBe("true");
  older?.click();
  await vi.waitFor(() => expect(shown()).toBe("text 2 2/3"));
  pin(1, 2, 3, 4);
  await vi.waitFor(() => expect(shown()).toBe("text 4 4/4"));
  pin(1, 2, 3);
  await vi.waitFor(() => expect(shown()).toBe("text 3 3/3"));
});

test("a pinned message that couldn't be loaded while offline appears after the reconnect", async () => {
  pin(1, 2);
  say(1);
  draw(<ChatPinnedMessagesView gid="g" />);
  await vi.waitFor(() => expect(shown()).toBe("text 1"));
  say(2);
  pin(1, 2);
  await vi.waitFor(() => expect(shown()).toBe("text 2 2/2"));
});

test("a recalled message is removed from the bar", async () => {
  pin(1, 2);
  say(1, 2);
  draw(<ChatPinnedMessagesView gid="g" />);
  expect(shown()).toBe("text 2 2/2");
  const recalled = { id: 2, index: 2, gid: "m2", cgid: "g", user: 2, deleted: true };
  chatMessagesStore.store([recalled], { putToDatabase: false });
  await vi.waitFor(() => expect(shown()).toBe("text 1"));
});
