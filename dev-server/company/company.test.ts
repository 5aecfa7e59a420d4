/*
 * Checks rules that generated companies have to keep, without stored output: ids rise with time
 * and lead back to their messages, a seed repeats its content, and large plans give Mia the
 * requested amounts. The small plan asks for no chats or messages beyond the prepared ones.
 */
import { expect, test } from "vitest";
import { Company } from "./company";
import type { CompanyPlan } from "./types";

const SMALL: CompanyPlan = {
  seed: 1,
  people: 60,
  chats: 0,
  groups: 0,
  messages: 0,
  password: "x",
  hostile: true,
  start: Date.UTC(2026, 4, 20, 9, 30),
  firstId: 0,
  zone: 480,
};
const LARGEST = { ...SMALL, people: 50_000, chats: 5_000, messages: 1_000_000 };

test.each([
  ["small", SMALL],
  ["largest", LARGEST],
])("the messages of the %s company are sorted by time and can be found by id", (_, plan) => {
  const company = new Company(plan);
  for (const chat of [
    company.chats.at(0),
    company.chats.at(5),
    company.chats.at(company.chats.count - 1),
  ]) {
    // An id from three years before the calendar's start, as a lower bound for the first message.
    let last = company.chats.calendar.idOf(0, company.chats.calendar.startMinute - 3 * 365 * 1440);
    // Takes samples of long chats: 200,000 messages give a step of 400, while chats with fewer
    // than 1000 are checked completely.
    const step = Math.max(1, Math.floor(chat.timeline.count / 500));
    for (let index = 1; index <= chat.timeline.count; index += step) {
      const message = company.messages.at(chat, index);
      expect(message.id).toBeGreaterThan(last);
      expect(company.messages.byId(message.id)).toEqual(message);
      expect(company.messages.byGid(message.gid)).toEqual(message);
      last = message.id;
    }
    expect(last).toBeLessThan(company.chats.calendar.nextId);
  }
  expect(company.chats.calendar.nextId).toBeLessThan(10 ** 10);
});

test("the same seed creates the same company, another seed a different one", () => {
  const content = (seed: number) => {
    const company = new Company({ ...SMALL, seed });
    const chats = [...company.chats];
    // A `Map` becomes `{}` in JSON, so message content is compared only through `at`.
    return JSON.stringify(chats.map((chat) => [chat, company.messages.at(chat, 1)]));
  };
  expect(content(1)).toBe(content(1));
  expect(content(1)).not.toBe(content(2));
});

test.each([
  ["largest", LARGEST],
  ["longest", { ...SMALL, chats: 200, messages: 1_000_000 }],
])("Mia gets all chats and messages of the %s company", (_, plan) => {
  const company = new Company(plan);
  // `of` yields prepared chats without checking their members, hence the filter.
  const own = [...company.chats.of(1)].filter(({ members }) => members.includes(1));
  const counts = own.map((chat) => chat.timeline.count);
  // Prepared chats without Mia count towards `plan.chats` too; the margin allows for them.
  expect(counts.length).toBeGreaterThan(plan.chats - 60);
  expect(Math.max(...counts)).toBeGreaterThanOrEqual(200_000);
  const total = counts.reduce((sum, count) => sum + count, 0);
  // System chats can take a share of the messages but list no members, so the filter drops them
  // and the total can stay below 1,000,000.
  expect(total).toBeGreaterThan(990_000);
});

test("all members of the largest company can be found by account", () => {
  const { people } = new Company(LARGEST);
  for (const id of [1, 49_999, 50_000])
    expect(people.idOf(people.byId(id)?.account ?? "")).toBe(id);
});
