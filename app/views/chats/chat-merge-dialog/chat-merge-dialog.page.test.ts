import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { setActiveChat } from "@/core/im/chat-active-state";
import { enter, getChat, leave, list } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { showChatArchiveDialog } from "@/views/chats/chat-archive-dialog";
import { showChatMergeDialog } from ".";

setDebugLogLevel(0);

let user: User;
const send = vi.spyOn(socket, "sendAndListen");

beforeEach(async () => {
  await initLang();
  user = await enter();
  send.mockReset().mockResolvedValue(true as never);
});
afterEach(leave);

const dialog = page.getByRole("dialog");
const findConfirm = () => dialog.getByRole("button", { name: lang.string("common.confirm") });

test("the group is merged into the selected one, which opens after the server has replied", async () => {
  const mine = { createdBy: user.account, name: "Team <b>1</b>" };
  list(
    { gid: "old", ...mine },
    { gid: "archived", ...mine, archiveDate: 1_700_000_000 },
    { gid: "newer", ...mine, lastMessageInfo: { id: 9, index: 9 } },
    { gid: "older", ...mine, lastMessageInfo: { id: 8, index: 8 } },
    { gid: "theirs", name: "Team <b>1</b>", createdBy: "tom" },
  );
  setActiveChat("old");
  showChatMergeDialog("old", mine.name);
  const confirm = findConfirm();
  await expect.element(confirm).toHaveAttribute("aria-disabled", "true");
  await userEvent.click(dialog.getByRole("combobox"));
  expect(dialog.getByRole("option").elements()).toHaveLength(2);
  await userEvent.keyboard("{ArrowDown}{ArrowDown}{Enter}");
  // The page may request missed messages at the same time.
  send.mockImplementation(async (request) => {
    if (SocketMessage.create(request).method === "chatMerge") throw new Error("refused");
    return true as never;
  });
  await confirm.click();
  await expect.element(page.getByText("refused")).toBeVisible();
  expect(location.hash).toContain("old");
  send.mockResolvedValue(true as never);
  await confirm.click();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(send).toHaveBeenCalledWith(
    { method: "chatMerge", params: ["old", "older"] },
    false,
    expect.anything(),
  );
  expect(location.hash).toContain("older");
});

test("a group that was archived in the meantime stays archived", async () => {
  list({ gid: "g", createdBy: user.account });
  showChatArchiveDialog(getChat("g"));
  getChat("g").archiveDate = Date.now();
  await findConfirm().click();
  await expect.element(dialog).not.toBeInTheDocument();
  // The page may request missed messages at the same time.
  const requests = send.mock.calls.map(([request]) => request);
  expect(requests).toContainEqual({ method: "chatArchive", params: [true, "g"] });
});
