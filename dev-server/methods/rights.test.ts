import { randomUUID } from "node:crypto";
import { METHODS } from "@dev-server/methods";
import { type DevServer, startDevServer } from "@dev-server/server";
import { afterAll, beforeAll, expect, test } from "vitest";

/** Account and id of the person with each role in the test's group. */
const ROLES = {
  outsider: ["lea", 4],
  member: ["robin", 5],
  admin: ["xiaohe", 6],
  owner: ["tom", 2],
  super: ["admin", 3],
} as const;
type Role = keyof typeof ROLES;

interface Case {
  params: (gid: string, self: number) => unknown;
  may: string;
  /** Settings other than the default ones. */
  group?: { public?: boolean; adminInvite?: boolean; committers?: string };
}

const NEW_MEMBER = 10;
const settings = { public: false, adminInvite: false, committers: "" };
const message = (gid: string, user: number) => {
  const head = { gid: randomUUID(), cgid: gid, type: "normal", contentType: "plain" };
  return [[{ ...head, content: "x", user, data: "", deleted: false }]];
};

const CASES: Readonly<Record<string, Case | Case[]>> = {
  chatgetbygid: [
    { params: (gid) => [gid], may: "member admin owner super" },
    { params: (gid) => [gid], may: "outsider member admin owner super", group: { public: true } },
  ],
  chatgetmembers: { params: (gid) => [gid], may: "member admin owner super" },
  chatcreate: { params: (gid) => [gid, "", "", "", 0, false], may: "member admin owner super" },
  chatinvite: [
    { params: (gid) => [gid, [NEW_MEMBER]], may: "member admin owner super" },
    {
      params: (gid) => [gid, [NEW_MEMBER]],
      may: "admin owner super",
      group: { adminInvite: true },
    },
    {
      params: (gid) => [gid, [NEW_MEMBER]],
      may: "admin owner super",
      group: { committers: "$ADMINS" },
    },
  ],
  chatkick: { params: (gid) => [gid, [9]], may: "owner super" },
  chatjoin: [
    { params: (gid) => [gid], may: "" },
    { params: (gid) => [gid], may: "outsider member admin owner super", group: { public: true } },
  ],
  chatleave: { params: (gid) => [gid], may: "member admin owner" },
  chataddadmins: { params: (gid, self) => [gid, [9], self], may: "owner super" },
  chatremoveadmins: { params: (gid, self) => [gid, [9], self], may: "owner super" },
  chatchangeownership: { params: (gid) => [gid, 9], may: "owner super" },
  chatrename: { params: (gid) => [gid, "x"], may: "admin owner super" },
  chatsetconfig: { params: (gid) => [gid, settings], may: "admin owner super" },
  chatsetvisibility: { params: (gid) => [gid, true], may: "admin owner super" },
  chatsetcommitters: { params: (gid) => [gid, "5,6"], may: "admin owner super" },
  chatsetavatar: {
    params: (gid) => [gid, { type: "text", data: { bgColor: "#fff", customText: "x" } }],
    may: "admin owner super",
  },
  chatdismiss: { params: (gid) => [gid], may: "owner" },
  chatarchive: { params: (gid) => [true, gid], may: "owner super" },
  chatmerge: { params: (gid) => [gid, "target"], may: "owner super" },
  chatstar: { params: (gid) => [true, gid], may: "member admin owner" },
  chatmute: { params: (gid) => [true, gid], may: "member admin owner" },
  chathide: { params: (gid) => [true, gid], may: "member admin owner" },
  chatfreeze: { params: (gid) => [true, gid], may: "member admin owner" },
  chatsetcategory: { params: (gid) => [[gid], "x"], may: "member admin owner" },
  chatpinmessages: { params: (gid, self) => [gid, [], self], may: "admin owner" },
  chatunpinmessages: { params: (gid, self) => [gid, [], self], may: "admin owner" },
  chatsetlastreadmessagebyindex: { params: (gid) => [gid, 1], may: "member admin owner" },
  chatgetmessageinfo: { params: (gid) => [gid], may: "member admin owner" },
  chatgetmemberdetails: { params: (gid) => [gid, {}, "", ""], may: "super" },
  messagesend: [
    { params: message, may: "member admin owner" },
    { params: message, may: "admin owner", group: { committers: "$ADMINS" } },
    { params: message, may: "member", group: { committers: "5" } },
    {
      params: (gid, self) => message(gid, self).map(([m]) => [{ ...m, type: "broadcast" }]),
      may: "member admin owner",
      group: { committers: "$ADMINS" },
    },
    { params: (gid) => message(gid, 1), may: "" },
  ],
  messagegetlist: { params: (gid) => [gid, [1]], may: "member admin owner" },
  messagegetlistbyindexes: { params: (gid) => [gid, [1]], may: "member admin owner" },
  messagesync: { params: (gid) => [gid, 1, false, 5, true], may: "member admin owner" },
  datatransfer: {
    params: (gid, self) => ({ cgid: gid, user: 9, data: "{}", userID: self }),
    may: "member admin owner",
  },
  chatsearch: { params: () => ["", null, "", true], may: "super" },
};

/** Methods that need no role, or whose rights are tested elsewhere. */
const OTHERS = [
  ...["usergetauthtoken", "userrenewauthtoken", "userupdate", "usersubscribe", "usergetlist"],
  ...["usersearch", "usergetlistbydept", "sysgetdepts", "usersyncsettings", "chatgetlist"],
  ...["chatgetpubliclist", "messageretract", "messagesyncmissed", "messagesyncsinceoffline"],
  ...["chattyping", "getnotification", "todoupsert", "extensiongetlist", "entry/visit"],
];

let server: DevServer;
beforeAll(async () => {
  server = await startDevServer();
});
afterAll(() => server.stop());

test("all methods are tested", () => {
  const tried = [...Object.keys(CASES), ...OTHERS, "conference"];
  expect(Object.keys(METHODS).filter((name) => !tried.some((one) => name.startsWith(one)))).toEqual(
    [],
  );
});

const rows = Object.entries(CASES).flatMap(([method, cases]) =>
  [cases].flat().map((one) => ({ method, ...one, about: JSON.stringify(one.group ?? {}) })),
);

test.each(rows)("$method in a group $about: $may", ({ method, params, may, group }) => {
  const allowed = (Object.keys(ROLES) as Role[]).filter((role) => {
    const [account, id] = ROLES[role];
    const gid = newGroup(group);
    const given = JSON.parse(
      JSON.stringify(params(gid, id)).replace('"target"', `"${newGroup()}"`),
    );
    try {
      server.actions.ask(account, method, given);
      return true;
    } catch {
      return false;
    }
  });
  expect(allowed.join(" ")).toBe(may);
});

test("members of a group can read the groups that were merged into it", () => {
  const [old, gid] = [newGroup(), newGroup()];
  const { id } = server.actions.write("tom", old, "before");
  server.actions.ask("tom", "chatinvite", [gid, [4]]);
  const read = () => server.actions.ask("lea", "messagegetlist", [old, [id]]);
  expect(read).toThrow("not allowed");
  server.actions.ask("tom", "chatmerge", [old, gid]);
  expect(read()).toMatchObject([{ content: "before" }]);
});

function newGroup(config: Case["group"] = {}): string {
  const gid = randomUUID();
  server.actions.ask("tom", "chatcreate", [gid, "Group", "group", [2, 5, 6, 9], 0, false]);
  server.actions.ask("tom", "chataddadmins", [gid, [6], 2]);
  server.actions.ask("tom", "chatsetconfig", [gid, { ...settings, ...config }]);
  return gid;
}
