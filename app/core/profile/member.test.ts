import { afterEach, expect, test } from "vitest";
import { lang } from "@/core/lang";
import { isMemberOffline, Member } from "./member";

afterEach(() => lang.change("en", {}));

test.each([
  ["nothing", undefined, 0, "unverified", false],
  ["a name", "offline", 1, "offline", false],
  ["a name that has the same number as another one", "disconnect", 1, "offline", false],
  ["the lowest number that counts as online", 2, 2, "logged", true],
  ["an unknown name", "dancing", 0, "unverified", false],
])("a status created from %s", (_, status, value, name, isOnline) => {
  const member = new Member({ id: 1, status });
  expect([member.status, member.statusName, member.isOnline]).toEqual([value, name, isOnline]);
  expect(isMemberOffline(member.status)).toBe(!isOnline);
});

test("the name in the current language, and the name used for sorting and searching", () => {
  const member = new Member({ id: 7, account: "li", realname: "Li", realnames: '{"cn":"李"}' });
  expect([member.realname, member.displayName, member.mentionText]).toEqual(["Li", "Li", "@Li"]);
  lang.change("zh-cn", {});
  expect([member.realname, member.displayName, member.mentionText]).toEqual(["李", "Li", "@李"]);
  // As loaded from the database at the next start.
  expect(new Member(member.plain())).toMatchObject({ realname: "李", displayName: "Li" });
  expect(new Member({ id: 7 }).mentionText).toBe("@#7");
  expect(new Member({ account: "li" }).displayName).toBe("li");
});

test.each([
  ["super", true],
  ["", true],
  [undefined, true],
  ["no", false],
])("an administrator with the value %j", (admin, isAdmin) => {
  expect(new Member({ id: 1, admin }).isAdmin).toBe(isAdmin);
});

test("private contacts and the status aren't saved, and extensions don't get the gid", () => {
  const member = new Member({ id: 1, account: "li", qq: "1", status: "busy", deleted: "1" });
  expect(Object.keys(member.plain())).toEqual(
    `id gid account email phone mobile realnames avatar role gender dept site realname deleted admin`.split(
      " ",
    ),
  );
  expect(member.proxy).toMatchObject({ id: 1, qq: "1", deleted: true });
  expect(Reflect.has(member.proxy, "gid")).toBe(false);
});

test("if the connection is lost during a meeting, the status is restored after the reconnect", () => {
  const member = new Member({ id: 1, status: "meeting" });
  member.setStatusBeforeJoinconference("away");
  member.setLastStatusBeforeDisconnect(member.status);
  expect(member.lastStatusBeforeDisconnect?.name).toBe("meeting");
});
