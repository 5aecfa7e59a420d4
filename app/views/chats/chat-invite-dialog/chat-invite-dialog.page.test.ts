import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { getActiveChatGid } from "@/core/im/chat-active-state";
import { enter, leave, list, ME, push } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import * as picker from "@/views/common/members-select-dialog";
import { showChatInviteDialog } from ".";

vi.mock("@/views/common/members-select-dialog", { spy: true });
setDebugLogLevel(0);

/** Method and parameters of each request that concerns a chat. */
let sent: unknown[];

beforeEach(async () => {
  await initLang();
  await enter();
  sent = [];
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { method, params } = SocketMessage.create(value);
    const [gid, name, type, members] = params as readonly unknown[];
    if (method.startsWith("chat")) sent.push([method, ...(params as readonly unknown[])]);
    if (method === "chatGetMembers") push("chatGetMembers", { gid, members: [ME, 2, 7] });
    if (method !== "chatCreate") return true as never;
    return push(method, { gid, id: 99, name, type, members }) as never;
  });
  vi.mocked(picker.showMembersSelectDialog).mockResolvedValue([5, 6]);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

const excluded = () => vi.mocked(picker.showMembersSelectDialog).mock.lastCall?.[0]?.excludes;

test("members of the group aren't offered, even if the chat list doesn't contain them", async () => {
  list({ gid: "large", members: undefined });
  const answer = await showChatInviteDialog("large", [], [9]);
  expect(excluded()).toEqual([ME, 2, 7, 9]);
  expect(sent).toEqual([
    ["chatGetMembers", "large"],
    ["chatInvite", "large", [5, 6]],
  ]);
  expect(answer?.gid).toBe("large");
});

test("an error is shown if the user can't invite members", async () => {
  list({ gid: "closed", committers: "$ADMINS", createdBy: "tom" });
  expect(await showChatInviteDialog("closed")).toBeUndefined();
  await expect.element(page.getByText(lang.error("ACTION_NOT_ALLOWED"))).toBeVisible();
  expect(sent).toEqual([]);
});

test("inviting people to a one-to-one chat creates a group after the user has entered a name", async () => {
  list({ gid: `${ME}&2`, type: "one2one" });
  const press = (key: string) => page.getByRole("button", { name: lang.string(key) }).click();
  const cancelled = showChatInviteDialog(`${ME}&2`);
  await press("common.cancel");
  expect(await cancelled).toBeUndefined();
  expect(sent).toEqual([]);

  const named = showChatInviteDialog(`${ME}&2`);
  await userEvent.fill(page.getByRole("textbox"), "Trip");
  await press("common.confirm");
  const group = await named;
  expect(sent).toEqual([["chatCreate", group?.gid, "Trip", "group", [ME, 2, 5, 6], 0, false]]);
  expect(getActiveChatGid()).toBe(group?.gid);
});
