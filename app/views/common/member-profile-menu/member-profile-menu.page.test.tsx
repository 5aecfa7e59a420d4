import "@/platform/testing/bridge";
import "@/components/context-menu";
import "@/core/chathistory-api/fill";
import { draw, stage } from "@tests/stage";
import { beforeEach, expect, test, vi } from "vitest";
import { getMenuItemsForContext, type MenuContext } from "@/core/context-menu";
import { lang } from "@/core/lang";
import { membersStore } from "@/core/members/members-store";
import { createUser, getCurrentUser, setCurrentUser } from "@/core/profile";
import { Member } from "@/core/profile/member";
import platform from "@/platform";
import "./index";

const ME = 1;
lang.change("en", {
  "member.profile.editUserInfo": "Edit",
  "member.profile.sendMessage": "Write",
  "member.status.offline": "Offline",
  "chat.atHim": "Mention them",
  "chat.atHim.f": "Mention her",
});
const people = [
  { id: ME, account: "me" },
  { id: 5, account: "ann", realname: "Ann", gender: "f", email: "ann@firm.com" },
  { id: 6, account: "kim", realname: "Kim", gender: "u" },
  { id: 7, account: "bob", realname: "Bob", deleted: true },
];

beforeEach(() => {
  vi.spyOn(console, "log").mockReturnValue();
  const user = createUser({ server: "a.b", account: "me" });
  user.id = ME;
  setCurrentUser(user);
  membersStore.store(people, { putToDatabase: false });
});

test.each<[string, MenuContext, string, string[]]>([
  ["a colleague", { params: ["#5"] }, "Ann", ["Write"]],
  ["the user", { params: [ME] }, "me", ["Edit", "Write"]],
  [
    "the sender of a message",
    { member: new Member({ id: 5 }), showMentionBtn: true },
    "Ann",
    ["Write", "Mention her"],
  ],
  [
    "a member without a known gender",
    { memberID: 6, showMentionBtn: true },
    "Kim",
    ["Write", "Mention them"],
  ],
  ["a deleted member", { params: [7] }, "Bob", []],
  ["a member in a list, without buttons", { params: ["5", false, true] }, "ann@firm.com", []],
  ["an unknown member", { params: ["99", true] }, "Offline", []],
])("the card of %s", async (_, context, text, buttons) => {
  const [card] = getMenuItemsForContext("member.profile", context);
  draw(card?.render?.(card));
  await vi.waitFor(() => expect(stage.textContent).toContain(text));
  const shown = [...stage.querySelectorAll("footer > *")].map(({ textContent }) => textContent);
  expect(shown).toEqual(buttons);
});

test("a link without a member doesn't open a card", () => {
  expect(getMenuItemsForContext("member.profile", { params: ["../x"] })).toEqual([]);
});

test("colleagues can be called if meetings are available, but not the user or deleted members", async () => {
  vi.spyOn(platform, "isDesktop", "get").mockReturnValue(true);
  const user = getCurrentUser();
  if (user) user.conference = { domain: "meet.example" };
  user?.setVersionSupport({ jitsiConference: true });
  lang.change("en", { "conference.create": "Call" });
  for (const [id, name, canCall] of [
    [5, "Ann", true],
    [ME, "me", false],
    [7, "Bob", false],
  ] as const) {
    const [card] = getMenuItemsForContext("member.profile", { memberID: id });
    draw(card?.render?.(card));
    await vi.waitFor(() => expect(stage.textContent).toContain(name));
    expect(stage.querySelector("footer")?.textContent?.includes("Call") ?? false).toBe(canCall);
  }
});
