import "@/platform/testing/bridge";
import { draw, stage } from "@tests/stage";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ConferenceSchema } from "@/core/conference/conference";
import { conferenceStore } from "@/core/conference/conference-store";
import { events } from "@/core/events";
import { ChatMessage } from "@/core/im/chat-message";
import { enter, leave } from "@/core/im/testing/account";
import { lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import { MainQueryClient } from "@/core/query-client";
import { socket } from "@/core/server/app-socket";
import { zhCN } from "@/lang/zh-cn";
import { setDebugLogLevel } from "@/utils/debug";
import HistoryWindowContext from "@/views/chats/history-window-context";
import MessageContent from ".";

setDebugLogLevel(0);
lang.change("zh-cn", zhCN);

const record = {
  ...{ number: "123456789", status: "open", type: "default", openedDate: 1, openedBy: "2" },
  ...{ invitee: "1", moderators: "2", participants: "2", subscribers: "2", topic: "Stand-up" },
  ...{ isPrivate: "0", isInner: "0", reminderTime: "0" },
};
const content = JSON.stringify({ type: "conferenceInvite", conferenceNumber: record.number });
const message = new ChatMessage({ cgid: "1&2", user: 2, contentType: "object", content });

let user: User;
const ask = vi.spyOn(socket, "sendAndListen");

beforeEach(async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  user = await enter();
  ask.mockReset().mockResolvedValue(record);
});
afterEach(async () => {
  conferenceStore.clear();
  MainQueryClient.clear();
  await leave();
});

const labels = () => [...stage.querySelectorAll("footer .btn")].map((button) => button.textContent);

test("an invitation has buttons for answering while the call is pending", async () => {
  conferenceStore.addInvitedConference(ConferenceSchema.parse(record));
  draw(<MessageContent message={message} />);
  const [detail, join, ignore] = [
    zhCN["common.viewDetail"],
    zhCN["conference.join"],
    zhCN["conference.ignore"],
  ];
  await vi.waitFor(() => expect(labels()).toEqual([detail, join, ignore]));
  expect(stage.textContent).toContain("Stand-up");
  conferenceStore.removeInvitedConference(record.number);
  await vi.waitFor(() => expect(labels()).toEqual([detail]));
});

test("an invitation has no buttons in the history", async () => {
  draw(
    <HistoryWindowContext value={true}>
      <MessageContent message={message} />
    </HistoryWindowContext>,
  );
  await vi.waitFor(() => expect(stage.textContent).toContain("Stand-up"));
  expect(stage.querySelectorAll(".btn")).toHaveLength(0);
});

test("an invitation shows if the meeting doesn't exist", async () => {
  ask.mockResolvedValue(null);
  draw(<MessageContent message={message} />);
  await vi.waitFor(() => expect(stage.textContent).toContain(zhCN["conference.invalidNumber"]));
  expect(labels()).toEqual([]);
});

test("a meeting that couldn't be loaded while offline is loaded after the reconnect", async () => {
  user.markDisconnect();
  ask.mockRejectedValueOnce(new Error("offline"));
  draw(<MessageContent message={message} />);
  await vi.waitFor(() => expect(stage.querySelector("[role=alert]")).not.toBeNull());
  events.emit("server.user.reconnect", user);
  await vi.waitFor(() => expect(stage.textContent).toContain("Stand-up"));
});

test("an invitation that comes back into view shows what has changed about the meeting", async () => {
  draw(<MessageContent message={message} />);
  await vi.waitFor(() => expect(stage.textContent).toContain("Stand-up"));
  ask.mockResolvedValue({ ...record, topic: "Stand-up at 11" });
  await MainQueryClient.invalidateQueries({ refetchType: "none" });
  stage.hidden = true;
  const [query] = MainQueryClient.getQueryCache().getAll();
  await vi.waitFor(() => expect(query?.isActive()).toBe(false));
  stage.hidden = false;
  await vi.waitFor(() => expect(stage.textContent).toContain("Stand-up at 11"));
});

test("only visible invitations send a request to the server", async () => {
  draw(
    <div style={{ height: 200, overflow: "auto" }}>
      <MessageContent message={message} />
      <div style={{ height: 2000 }} />
      <MessageContent
        message={new ChatMessage({ ...message, content: content.replace("123", "999") })}
      />
    </div>,
  );
  await vi.waitFor(() => expect(stage.textContent).toContain("Stand-up"));
  expect(ask.mock.calls.map(([request]) => request)).toEqual([
    { method: "conferenceGetByNumber", params: [record.number] },
  ]);
});
