import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { chatsStore } from "@/core/im/chats-store";
import { enter, leave, push } from "@/core/im/testing/account";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { chatTypingChannel, msgSendInterval, startChatTyping, updateChatSendboxStatus } from ".";

setDebugLogLevel(0);
startChatTyping();

const send = vi.spyOn(socket, "send");
let user: User;

beforeEach(async () => {
  send.mockReset().mockImplementation(async (value) => SocketMessage.create(value));
  user = await enter();
  vi.useFakeTimers();
});
afterEach(async () => {
  vi.useRealTimers();
  await leave();
});

/** Simulates typing into a send box: true means that it contains text, a number is a pause. */
async function type(gid: string, ...steps: readonly (boolean | number)[]): Promise<number> {
  const chat = chatsStore.getChat(gid);
  if (!chat) throw new Error(gid);
  for (const step of steps) {
    if (typeof step === "number") await vi.advanceTimersByTimeAsync(step);
    else updateChatSendboxStatus(chat, step);
    await vi.advanceTimersByTimeAsync(0);
  }
  return send.mock.calls.length;
}

test.each<[string, string, (boolean | number)[], number]>([
  [
    "at the first key press, then at most every 3 s",
    "1&2",
    [true, 1000, true, 1999, true, 1, true],
    2,
  ],
  ["not if the text field is empty", "1&2", [false], 0],
  ["also when the text field is emptied later", "1&2", [true, msgSendInterval, false], 2],
  ["not if the other member is offline", "1&3", [true], 0],
  ["not in the chat with oneself", "1&1", [true], 0],
])("whether the other member is notified of typing: %s", async (_, gid, steps, expected) => {
  expect(await type(gid, ...steps)).toBe(expected);
});

test("nothing is sent if the user has disabled it", async () => {
  user.config.sendTypingStatus = false;
  expect(await type("1&2", true)).toBe(0);
});

test("the typing notice disappears 3 s after the last notification", async () => {
  const heard = vi.fn();
  const subscription = chatTypingChannel.subscribe("1&2", heard);
  const tell = (typing: boolean) => push("chatTyping", { cgid: "1&2", typing, user: 2 });
  tell(true);
  await vi.advanceTimersByTimeAsync(2000);
  tell(true);
  await vi.advanceTimersByTimeAsync(2999);
  expect(heard.mock.calls).toEqual([
    [true, 2],
    [true, 2],
  ]);
  await vi.advanceTimersByTimeAsync(2);
  expect(heard).toHaveBeenLastCalledWith(false, 2);
  chatTypingChannel.unsubscribe(subscription);
});

test("a new message of the other member ends the typing notice", async () => {
  const heard = vi.fn();
  const subscription = chatTypingChannel.subscribe("1&2", heard);
  const say = async (user: number) => {
    const message = { gid: `of ${user}`, id: user, index: user, cgid: "1&2", user, content: "Hi" };
    push("messageSend", [message]);
    await vi.advanceTimersByTimeAsync(0);
  };
  push("chatTyping", { cgid: "1&2", typing: true, user: 2 });
  await say(1);
  expect(heard).toHaveBeenLastCalledWith(true, 2);
  await say(2);
  expect(heard).toHaveBeenLastCalledWith(false, 2);
  chatTypingChannel.unsubscribe(subscription);
});
