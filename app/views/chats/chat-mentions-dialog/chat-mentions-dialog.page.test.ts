import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { onSendContentToChat } from "@/core/im/send-box-bridge";
import { enter, leave, list } from "@/core/im/testing/account";
import { membersStore } from "@/core/members/members-store";
import { socket } from "@/core/server/app-socket";
import { setDebugLogLevel } from "@/utils/debug";
import * as picker from "@/views/chats/chat-members-select-dialog";
import { showChatMentionsDialog } from ".";

vi.mock("@/views/chats/chat-members-select-dialog", { spy: true });
setDebugLogLevel(0);

beforeEach(async () => {
  await enter();
  list({ gid: "g", members: [1, 2, 9] });
});
afterEach(leave);

test("a member who was selected before the name was loaded is mentioned, too", async () => {
  vi.mocked(picker.showChatMembersSelectDialog).mockResolvedValue([2, 9]);
  const people = [{ id: 9, account: "ann", realname: "Ann" }];
  vi.spyOn(socket, "sendAndListen").mockImplementation(
    async () => membersStore.store(people) as never,
  );
  const take = vi.fn();
  onSendContentToChat("g", take);
  await showChatMentionsDialog("g");
  expect(take.mock.lastCall?.[0]).toMatchObject({ type: "mention", content: "Tom,Ann" });
});
