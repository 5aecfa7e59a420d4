/*
 * Drives the meeting code from outside: tests push server messages into the handlers, join or
 * create meetings and report closed windows, then check the requests, toasts, user status and
 * ringtone. Both send functions of the socket share one fake, which logs requests in `sent` and
 * answers with `record`, so a test sets `record` before the action that asks for it. The window
 * setup runs once for all tests, while the user, the log and the timers are renewed for each. The
 * bridge is imported first because imports are evaluated in order.
 */
import "@/platform/testing/bridge";
import { afterEach, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { remoteEvents } from "@/constants/remote-events";
import { chatsStore } from "@/core/im/chats-store";
import { enter, leave, list, ME } from "@/core/im/testing/account";
import { fillSomeDialogs } from "@/core/im/testing/dialogs";
import { lang } from "@/core/lang";
import { emitUserLoginEvent } from "@/core/profile";
import type { User } from "@/core/profile/user";
import { socket } from "@/core/server/app-socket";
import type { ServerMethod } from "@/core/server/server-methods";
import { SocketMessage } from "@/core/server/socket-message";
import { zhCN } from "@/lang/zh-cn";
import platform from "@/platform";
import { bridge } from "@/platform/testing/bridge";
import { setDebugLogLevel } from "@/utils/debug";
import { initMainWindow } from "@/window-bridge";
import { startConferences } from ".";
import { createJitsiConference, ignoreConference, joinConference } from "./conference-api";
import { conferenceHandler } from "./conference-handler";
import { canUseConference } from "./conference-helper";
import { conferenceStore } from "./conference-store";

setDebugLogLevel(0);
// The failure tests make enterOnce log errors on purpose.
vi.spyOn(console, "error").mockReturnValue();

const NUMBER = "123456789";
/**
 * A meeting in the form the server sends, with numbers and lists as strings, so the tests also
 * cover parsing. It is a call to the current user by user 2.
 */
const CALL = {
  number: NUMBER,
  status: "open",
  cgid: "1&2",
  invitee: `${ME}`,
  moderators: "2",
  participants: "2",
  subscribers: "2",
  openedDate: 1_700_000_000,
  openedBy: "2",
  type: "default",
  isPrivate: "0",
  isInner: "1",
  reminderTime: "0",
};

let user: User;
let closeReported: (event: null, name: string) => void = () => {};
/** Sent requests, as "method first-parameter". */
let sent: string[];
/** The meeting that the server returns. */
let record: unknown;
let rings: number;

beforeAll(() => {
  lang.change("zh-cn", zhCN);
  // Captures the listener for closed child windows. Calling it later takes the place of the
  // desktop shell reporting that the meeting window was closed.
  Object.assign(bridge.shellAPI.ipc.on, {
    [remoteEvents.EVENT_CHILD_WINDOW_CLOSED]: (listener: typeof closeReported) => {
      closeReported = listener;
    },
  });
  fillSomeDialogs({});
  initMainWindow();
  startConferences();
  // Without this, canUseConference returns false and creating or ignoring a meeting throws.
  vi.spyOn(platform, "isDesktop", "get").mockReturnValue(true);
});

beforeEach(async () => {
  user = await enter(["jitsiConference"]);
  user.conference = { domain: "meet.example.com" };
  // The status that has to return when a meeting ends.
  user.status = "busy";
  [sent, record, rings] = [[], CALL, 0];
  const answer = async (value: Parameters<typeof socket.send>[0]) => {
    const { method, params } = SocketMessage.create(value);
    const [first] = params ?? [];
    const isStatus = method === "userUpdate";
    const { status } = isStatus ? (first as { status: string }) : { status: "" };
    // A status update has an object as its first parameter, so its status is logged instead, as in
    // "userUpdate busy".
    sent.push(`${method} ${isStatus ? status : first}`);
    // The request is already logged here, so `sent` also contains attempts made offline. A missing
    // entry therefore means that nothing was tried.
    if (user.isOffline) throw new Error("offline");
    if (isStatus) user.status = status;
    return record;
  };
  vi.spyOn(socket, "send").mockImplementation(answer as never);
  vi.spyOn(socket, "sendAndListen").mockImplementation(answer as never);
  // findConferenceWindow reads only `closed`, so this object passes as an open window.
  vi.spyOn(window, "open").mockImplementation(() => ({ closed: false }) as Window);
  vi.spyOn(platform.modules.sound, "play").mockImplementation(() => {
    rings += 1;
  });
  // Only the interval functions, which the ringtone uses, are faked. Timeouts stay real.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
});
afterEach(async () => {
  if (window.$hasChildWindow?.("jitsimeet")) closeReported(null, "jitsimeet");
  // Clears the pending calls, which stops the ringing. This has to happen before the real timers
  // return, because the interval belongs to the fake ones; a timer left set would also keep
  // startPlayRing from starting one in the next test.
  user.markUnverified();
  vi.useRealTimers();
  // Error toasts don't hide by themselves, and isTold in the next test would find them.
  for (const close of document.querySelectorAll<HTMLElement>(".messager .btn")) close.click();
  await vi.waitFor(() => expect(document.querySelector(".messager")).toBeNull());
  await leave();
});

const push = (method: ServerMethod, data: unknown): void => {
  // Builds a received message and calls the handler directly, without a connection. If there is no
  // handler function for the method, nothing happens.
  const message = SocketMessage.receive({ method, data });
  const handler = conferenceHandler[method];
  if (message && typeof handler === "function") handler(message, socket);
};

/** Returns whether the ringtone is played within three seconds. */
const isRinging = (): boolean => {
  // Three seconds are three ticks, and only one tick in three is silent. So a running ringtone is
  // heard here at whatever point of the pattern the check begins.
  const before = rings;
  vi.advanceTimersByTime(3000);
  return rings > before;
};

const comeBack = (): void => {
  // The status comes first, so that the user counts as online when the login listeners run.
  user.status = "busy";
  emitUserLoginEvent("login", user, null, true);
};

const isTold = (text: string) =>
  vi.waitFor(() => {
    const toasts = [...document.querySelectorAll(".messager")];
    // Compares the whole list, so a second toast fails the test too.
    expect(toasts.map(({ textContent }) => textContent)).toEqual([text]);
  });

const isPending = (): boolean => conferenceStore.isConferenceInvited(NUMBER);

test("a call rings until it is ignored, answered or over; calls for other people don't ring", async () => {
  push("conferenceInvite", { ...CALL, invitee: "3" });
  expect(isRinging()).toBe(false);
  push("conferenceInvite", CALL);
  expect(isRinging()).toBe(true);
  await ignoreConference(NUMBER);
  // The exact list also shows that the call for somebody else caused no request.
  expect([isRinging(), sent]).toEqual([false, [`conferenceReject ${NUMBER}`]]);
  push("conferenceInvite", CALL);
  push("conferenceClose", CALL);
  expect(isRinging()).toBe(false);
  push("conferenceInvite", CALL);
  await joinConference(NUMBER);
  expect(isRinging()).toBe(false);
});

test("hundreds of calls by one person are ignored with one click, and another person's still shows", async () => {
  push("conferenceInvite", { ...CALL, number: "7", openedBy: "9" });
  // Calls 100 to 399 come from user 2, and each replaces the one before, so only 399 is left
  // beside call 7 from user 9. All share one chat, where the latest call hides 7 until 399 is
  // ignored.
  for (let number = 100; number < 400; number++) {
    push("conferenceInvite", { ...CALL, number: `${number}` });
  }
  await ignoreConference("399");
  expect(conferenceStore.getChatInvitedConference(CALL.cgid)?.number).toBe("7");
  await ignoreConference("7");
  expect(isRinging()).toBe(false);
});

test.each([
  ["still calls", CALL, true],
  ["is over", { ...CALL, status: "closed" }, false],
  ["was answered elsewhere", { ...CALL, invitee: "" }, false],
])(
  "the ringing stops while offline; after the reconnect the meeting %s",
  async (_, found, rests) => {
    push("conferenceInvite", CALL);
    user.markDisconnect();
    // Going offline silences the call but keeps it pending, so that it can be checked later.
    expect([isRinging(), isPending()]).toEqual([false, true]);
    record = found;
    comeBack();
    // In the first case no call is removed, so the ringing resumes through the updateRing call
    // that ends reviewCalls.
    await vi.waitFor(() => expect([isPending(), isRinging()]).toEqual([rests, rests]));
  },
);

test("a call stops ringing when the user answers it on another device", async () => {
  push("conferenceInvite", CALL);
  // Has to be set before the status, because the change to "meeting" makes reviewCalls ask for the
  // meeting.
  record = { ...CALL, participants: `2,${ME}` };
  user.status = "meeting";
  await vi.waitFor(() => expect([isPending(), isRinging()]).toEqual([false, false]));
});

test("nothing rings after the logout", () => {
  push("conferenceInvite", CALL);
  user.markUnverified();
  expect([isRinging(), isPending()]).toEqual([false, false]);
});

test("the user's previous status returns when a meeting ends, and is then forgotten", async () => {
  await joinConference(NUMBER);
  await vi.waitFor(() => expect(user.statusName).toBe("meeting"));
  closeReported(null, "jitsimeet");
  await vi.waitFor(() => expect(user.statusBeforeJoinconference).toBeUndefined());
  expect([user.statusName, sent.includes(`conferenceLeave ${NUMBER}`)]).toEqual(["busy", true]);
  // Empties the log to check the next login alone: it must neither leave the meeting again nor
  // send another status.
  sent = [];
  comeBack();
  expect(sent).toEqual([]);
});

test("if the window is closed while offline, the meeting is left after the reconnect", async () => {
  await joinConference(NUMBER);
  await vi.waitFor(() => expect(user.statusName).toBe("meeting"));
  user.markDisconnect();
  closeReported(null, "jitsimeet");
  expect(sent).not.toContain(`conferenceLeave ${NUMBER}`);
  // Not comeBack, which sets "busy" itself and would fulfil the check below without any work by
  // the tested code.
  user.status = "meeting";
  emitUserLoginEvent("login", user, null, true);
  await vi.waitFor(() => expect(user.statusName).toBe("busy"));
  expect(sent).toContain(`conferenceLeave ${NUMBER}`);
});

test("if somebody else ends the meeting, its window closes and no request to leave is sent", async () => {
  const closeWindow = vi.fn(async () => {});
  Object.assign(bridge.tavoAPI, { closeWindow });
  await joinConference(NUMBER);
  push("conferenceClose", CALL);
  expect(closeWindow).toHaveBeenCalledWith("jitsimeet", true);
  // The closeWindow mock closes nothing, so the test reports the closing. The handler has cleared
  // the shown meeting by then, which is why no leave request follows.
  closeReported(null, "jitsimeet");
  await vi.waitFor(() => expect(user.statusName).toBe("busy"));
  expect(sent).not.toContain(`conferenceLeave ${NUMBER}`);
});

test("two clicks start only one meeting, and a third one shows it", async () => {
  const options = { cgid: "1&2", invitee: [2] };
  // The first call sets isEntering before it waits, so the second returns false without a toast.
  // The third finds the window open and causes the only message.
  await Promise.all([createJitsiConference(options), createJitsiConference(options)]);
  expect(await createJitsiConference(options)).toBe(false);
  expect(sent.filter((request) => request.startsWith("conferenceCreate"))).toHaveLength(1);
  await isTold(lang.string("conference.error.alreadyExist"));
});

// All four cases end before a join is requested. The first two are turned down by findAndJoin; the
// last two fail in the schema, since `true` passes the check for a missing meeting.
test.each([
  ["is over", { ...CALL, status: "closed" }, "conference.message.closed"],
  ["doesn't exist", null, "conference.invalidNumber"],
  ["can't be read", { ...CALL, openedDate: null }, "conference.message.joinFail"],
  ["returns no data", true, "conference.message.joinFail"],
] as const)("joining a meeting that %s shows a message", async (_, found, text) => {
  record = found;
  await joinConference(NUMBER);
  await isTold(lang.string(text));
  expect([user.statusName, window.$hasChildWindow?.("jitsimeet")]).toEqual(["busy", false]);
});

test("if the window can't be opened, the meeting is left again", async () => {
  vi.spyOn(window, "open").mockReturnValue(null);
  await joinConference(NUMBER);
  await isTold(lang.string("conference.message.joinFail"));
  // The join had succeeded, so enter has to undo it when the window fails. One more request
  // follows the leave request, hence the index -2.
  expect([user.statusName, sent.at(-2)]).toEqual(["busy", `conferenceLeave ${NUMBER}`]);
});

test("if the answer to a join is lost with the connection, the meeting is left after the reconnect", async () => {
  // Only the join fails, after the lookup has succeeded. This mock logs nothing, but leaving uses
  // `send`, which keeps the logging fake.
  vi.mocked(socket.sendAndListen).mockImplementation(async (value) => {
    const { method } = SocketMessage.create(value);
    if (method !== "conferenceJoin") return record;
    user.markDisconnect();
    throw new Error("offline");
  });
  await joinConference(NUMBER);
  await isTold(lang.string("conference.message.joinFail"));
  comeBack();
  await vi.waitFor(() => expect(sent).toContain(`conferenceLeave ${NUMBER}`));
});

test("nobody can join without a conference server", async () => {
  user.conference = null;
  await joinConference(NUMBER);
  await isTold(lang.error("ACTION_NOT_ALLOWED"));
  // The domain is checked before the meeting is even looked up.
  expect(sent).toEqual([]);
});

test.each([
  ["a group", {}, true],
  ["an archived group", { archiveDate: 1_700_000_000 }, false],
  ["a disbanded group", { dismissDate: 1_700_000_000 }, false],
  ["the chat with oneself", { gid: "1&1", type: "one2one", members: [ME] }, false],
  ["the bot's chat", { gid: "1&tavobot", type: "bot" }, false],
])("meetings in %s", (_, fields, isPossible) => {
  const chat = { gid: "group", ...fields };
  list(chat);
  // canUseConference returns true for a chat it can't find, so without this check the first case
  // could pass although the group was never listed.
  expect(chatsStore.peekCacheItem(chat.gid)).toBeDefined();
  expect(canUseConference(chat.gid)).toBe(isPossible);
});
