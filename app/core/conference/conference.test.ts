import { expect, test } from "vitest";
import { ConferenceSchema } from "./conference";

const sent = {
  number: "123456789",
  status: "open",
  invitee: "5,,9,",
  moderators: "",
  participants: "1",
  subscribers: "1",
  openedDate: 1_700_000_000,
  openedBy: "1",
  type: "default",
  isPrivate: "0",
  isInner: "1",
  reminderTime: "",
};

test("reads the fields of a record from the server", () => {
  const { openedDate } = sent;
  const extras = { cgid: null, topic: "周会", startTime: 0, endTime: openedDate, secret: "x" };
  expect(ConferenceSchema.parse({ ...sent, ...extras })).toEqual({
    number: "123456789",
    status: "open",
    topic: "周会",
    invitee: [5, 9],
    moderators: [],
    participants: [1],
    subscribers: [1],
    endTime: openedDate,
    openedDate,
    openedBy: 1,
    type: "default",
    isPrivate: false,
    isInner: true,
    reminderTime: 0,
  });
});

test.each([
  ["without an opening date", { ...sent, openedDate: undefined }],
  ["an unknown status", { ...sent, status: "paused" }],
  ["a list instead of a string", { ...sent, invitee: [5] }],
  ["a value that isn't an object", true],
])("rejects a record: %s", (_, value) => {
  expect(() => ConferenceSchema.parse(value)).toThrow(/^Invalid meeting/);
});
