import "@/platform/testing/bridge";
import dayjs from "dayjs";
import { beforeEach, expect, test, vi } from "vitest";
import * as modal from "@/components/modal";
import { type Conference, ConferenceSchema } from "@/core/conference/conference";
import * as api from "@/core/conference/conference-api";
import { lang } from "@/core/lang";
import { createUser, setCurrentUser } from "@/core/profile";
import { isDue, readTimes } from "./meeting-times";
import { type ConferenceForm, planFromForm } from "./submit-conference";

vi.mock("@/core/conference/conference-api", () => ({
  createJitsiConference: vi.fn(),
  editConference: vi.fn(),
  joinConference: vi.fn(),
}));
vi.mock("@/components/modal", { spy: true });

const ME = 7;
const NOW = dayjs("2026-05-20 10:07:42");
const form: ConferenceForm = {
  ...{ topic: " ", participants: [8, ME], note: "", reminder: 10, isInner: false },
  ...readTimes(undefined, NOW),
};
const planned = (startTime: number): Conference =>
  ConferenceSchema.parse({
    ...{ number: "123456789", status: "notStarted", type: "scheduled", startTime },
    ...{ openedDate: 1, openedBy: `${ME}`, invitee: `${ME},8`, moderators: "", participants: "" },
    ...{ subscribers: "", isPrivate: "0", isInner: "0", reminderTime: "10" },
  });

const create = vi.mocked(api.createJitsiConference);
const edit = vi.mocked(api.editConference);
const join = vi.mocked(api.joinConference);
const ask = vi.mocked(modal.showConfirm);

beforeEach(() => {
  vi.clearAllMocks();
  vi.setSystemTime(NOW.toDate());
  vi.spyOn(console, "log").mockReturnValue();
  lang.change("en", { "conference.defaultAppointmentTopic": "{0}’s plan" });
  const user = createUser({ server: "a.b", account: "mia" });
  user.id = ME;
  setCurrentUser(user);
  create.mockResolvedValue(true);
  edit.mockResolvedValue(true);
  join.mockResolvedValue();
  ask.mockResolvedValue(true);
});

test("a scheduled meeting starts at a full minute, and its organiser is invited once", async () => {
  expect(await planFromForm(form)).toBe(true);
  expect(ask).not.toHaveBeenCalled();
  expect(create).toHaveBeenCalledWith({
    ...{ type: "scheduled", subject: "mia’s plan", invitee: [ME, 8], reminderTime: 10 },
    ...{ startTime: "2026-05-20 10:37:00", endTime: "2026-05-20 11:07:00" },
    ...{ note: "", isInner: false },
  });
});

test("a meeting whose start has passed begins immediately after a confirmation", async () => {
  const due = { ...form, participants: [8], start: NOW.startOf("minute") };
  ask.mockResolvedValueOnce(false);
  expect(await planFromForm(due)).toBe(false);
  expect(create).not.toHaveBeenCalled();
  expect(await planFromForm(due)).toBe(true);
  expect(create).toHaveBeenCalledWith(expect.objectContaining({ type: "default", invitee: [8] }));
});

test("if the server refuses the meeting, the form stays open and nobody joins", async () => {
  const due = { ...form, start: NOW };
  edit.mockRejectedValueOnce(new Error("refused"));
  await expect(planFromForm(due, planned(NOW.unix() + 3600))).rejects.toThrow("refused");
  expect(join).not.toHaveBeenCalled();
  create.mockResolvedValueOnce(false);
  expect(await planFromForm(form)).toBe(false);
});

test("changes shortly before the start need a confirmation", async () => {
  ask.mockResolvedValueOnce(false);
  expect(await planFromForm(form, planned(NOW.unix() + 240))).toBe(false);
  expect(edit).not.toHaveBeenCalled();
  expect(await planFromForm(form, planned(NOW.unix() + 400))).toBe(true);
  expect(edit).toHaveBeenCalledWith(expect.objectContaining({ number: "123456789" }));
});

test("the form contains the duration of the meeting", () => {
  const startTime = NOW.unix();
  expect(readTimes({ startTime, endTime: startTime + 25 * 60 + 59 }).minutes).toBe(25);
  expect(readTimes({ startTime }).minutes).toBe(30);
  expect(isDue(NOW.add(1, "minute").startOf("minute"), NOW)).toBe(false);
});
