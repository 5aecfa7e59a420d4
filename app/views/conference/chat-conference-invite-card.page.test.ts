import "@/platform/testing/bridge";
import { afterEach, expect, test, vi } from "vitest";
import { ConferenceSchema } from "@/core/conference/conference";
import { conferenceStore } from "@/core/conference/conference-store";
import { enter, leave, list, ME } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import { setRoutePath } from "@/core/ui/router";
import { zhCN } from "@/lang/zh-cn";
import { setDebugLogLevel } from "@/utils/debug";
import { initChatConferenceInviteCard } from "./chat-conference-invite-card";

setDebugLogLevel(0);
lang.change("zh-cn", zhCN);
initChatConferenceInviteCard();

const CALL = {
  ...{ number: "123456789", status: "open", type: "default", openedDate: 1, openedBy: "2" },
  ...{ invitee: `${ME}`, moderators: "2", participants: "2", subscribers: "2", topic: "Stand-up" },
  ...{ isPrivate: "0", isInner: "0", reminderTime: "0" },
};
const call = (number: string, cgid: string) =>
  conferenceStore.addInvitedConference(ConferenceSchema.parse({ ...CALL, number, cgid }));
const getCard = () => document.querySelector(".app-conference-invite-card")?.textContent;

afterEach(async () => {
  conferenceStore.clear();
  await leave();
});

test.each([
  ["of a group that the user isn't in", "unknown"],
  ["of a public group that the user only looks at", "public"],
  ["without a chat", ""],
])("outside the chats page, only a call %s is shown, with its details", async (_, cgid) => {
  await enter();
  list({ gid: "own" }, { gid: "public", deleted: true });
  setRoutePath("contacts");
  call("111222333", "own");
  call("123456789", cgid);
  await vi.waitFor(() => expect(getCard()).toContain("123 456 789"));
  conferenceStore.removeInvitedConference("123456789");
  await vi.waitFor(() => expect(getCard()).toBeUndefined());
});
