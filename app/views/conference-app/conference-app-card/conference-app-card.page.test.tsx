import "@/platform/testing/bridge";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { flushSync } from "react-dom";
import { afterEach, expect, test, vi } from "vitest";
import { type Conference, ConferenceSchema } from "@/core/conference/conference";
import * as windows from "@/core/conference/conference-helper";
import { announceConferenceUpdate, conferenceStore } from "@/core/conference/conference-store";
import { OpenedJitsiWindowContext } from "@/core/conference/open-jitsi-window";
import { lang } from "@/core/lang";
import { readConferencePage } from "@/views/conference-app/conference-app-api";
import { findParticipants } from "./conference-app-card-brief";
import ConferenceAppCardButton from "./conference-app-card-button";

vi.mock("@/core/conference/conference-helper", { spy: true });
vi.spyOn(console, "warn").mockReturnValue();
lang.change("en", {
  "conference.join": "Join",
  "conference.ignore": "Ignore",
  "conference.switchToConferenceWindow": "Switch",
});

const record = {
  ...{ number: "123456789", status: "open", type: "default", openedDate: 1, openedBy: "1" },
  ...{ invitee: "2,3", moderators: "", participants: "3,4", subscribers: "5" },
  ...{ isPrivate: "0", isInner: "0", reminderTime: "0" },
};
const meeting = ConferenceSchema.parse(record);

afterEach(() => {
  conferenceStore.clear();
  OpenedJitsiWindowContext.conference = undefined;
});

test("the buttons of a meeting follow its calls and window", () => {
  const buttons = () => [...stage.querySelectorAll("button")].map(({ textContent }) => textContent);
  const isOpen = vi.spyOn(windows, "checkConferenceWindowOpen").mockReturnValue(false);
  draw(<ConferenceAppCardButton conference={meeting} />);
  expect(buttons()).toEqual(["Join"]);
  flushSync(() => conferenceStore.addInvitedConference(meeting));
  expect(buttons()).toEqual(["Join", "Ignore"]);
  isOpen.mockReturnValue(true);
  OpenedJitsiWindowContext.conference = meeting;
  flushSync(announceConferenceUpdate);
  expect(buttons()).toEqual(["Switch"]);
  isOpen.mockReturnValue(false);
  flushSync(() => conferenceStore.removeInvitedConference(meeting.number));
  expect(buttons()).toEqual(["Join"]);
  draw(<ConferenceAppCardButton conference={{ ...meeting, status: "closed" }} />);
  expect(buttons()).toEqual([]);
});

test.each<[Conference["status"], number[]]>([
  ["open", [3, 4, 2]],
  ["closed", [5]],
])("the participants of a meeting that is %s", (status, people) => {
  expect(findParticipants({ ...meeting, status })).toEqual(people);
});

test("an invalid record doesn't affect the other meetings", () => {
  const pager = { pageID: 1, recPerPage: 9, recTotal: 2 };
  const conferences = [{ ...record, status: "?" }, record];
  expect(readConferencePage({ conferences, pager })).toEqual({ conferences: [meeting], pager });
  expect(readConferencePage({ conferences, pager: { pageID: 1 } }).conferences).toEqual([]);
});
