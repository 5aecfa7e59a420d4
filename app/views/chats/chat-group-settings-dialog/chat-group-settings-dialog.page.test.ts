import "@/platform/testing/bridge";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { setChatGroupSettings } from "@/core/im/im-server/chat-operations";
import { enter, getChat, leave, list, ME, push } from "@/core/im/testing/account";
import { initLang, lang } from "@/core/lang";
import { socket } from "@/core/server/app-socket";
import { SocketMessage } from "@/core/server/socket-message";
import { setDebugLogLevel } from "@/utils/debug";
import { showChatGroupSettingsDialog } from ".";

setDebugLogLevel(0);

beforeEach(async () => {
  await initLang();
  await enter(["chatSetConfig"]);
});
afterEach(async () => {
  vi.restoreAllMocks();
  await leave();
});

test("the allowed speakers of a large group can be selected once its members are loaded, also after a lost connection", async () => {
  let tellMembers = () => {};
  const members = new Promise<void>((resolve) => {
    tellMembers = resolve;
  });
  const sent: unknown[] = [];
  let isOnline = false;
  vi.spyOn(socket, "sendAndListen").mockImplementation(async (value) => {
    const { method, params } = SocketMessage.create(value);
    if (method === "chatGetMembers") {
      await members;
      return push("chatGetMembers", { gid: "large", members: [ME, 2] }) as never;
    }
    if (method !== "chatSetConfig") return true as never;
    if (!isOnline) throw new Error("offline");
    sent.push(params);
    return true as never;
  });
  list({ gid: "large", members: undefined, createdBy: "tom" });
  showChatGroupSettingsDialog(getChat("large"), setChatGroupSettings);

  const dialog = page.getByRole("dialog");
  const confirm = dialog.getByRole("button", { name: lang.string("common.confirm") });
  await userEvent.selectOptions(dialog.getByRole("combobox"), "whitelist");
  await expect.element(dialog.getByRole("combobox")).not.toHaveTextContent("0");
  await expect.element(confirm).toHaveAttribute("aria-disabled", "true");
  tellMembers();
  // The owner is selected in advance.
  await expect.element(dialog.getByLabelText("Tom")).toBeChecked();
  await dialog.getByLabelText("Mia").click();
  await confirm.click();
  await expect.element(page.getByText("offline")).toBeVisible();
  isOnline = true;
  await confirm.click();
  await expect.element(dialog).not.toBeInTheDocument();
  expect(sent).toEqual([["large", { public: false, adminInvite: false, committers: `2,${ME}` }]]);
});
