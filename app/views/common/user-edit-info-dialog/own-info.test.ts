import { beforeAll, expect, test } from "vitest";
import { lang } from "@/core/lang";
import { Member } from "@/core/profile/member";
import { zhCN } from "@/lang/zh-cn";
import { completeOwnInfo, findFaults, type OwnInfo, readOwnInfo } from "./own-info";

beforeAll(() => lang.change("en", zhCN));

const ann = new Member({
  realname: "安娜",
  realnames: { en: "Ann" },
  email: "ann.lee@firm.com",
  phone: "+44 20 7946 0958",
});

test.each<[string, Partial<OwnInfo>, string[]]>([
  ["unchanged values are always valid", {}, []],
  ["a value that was changed and changed back", { email: "ann.lee@firm.com" }, []],
  ["the name as shown in the current language", { realname: "Ann" }, []],
  ["another number that only administrators can enter", { phone: "+44 20 7946 0959" }, ["phone"]],
  ["spaces around a value", { email: " ann@firm.com " }, []],
  ["empty optional values", { email: "", mobile: " ", phone: "" }, []],
  ["no name", { realname: " " }, ["realname"]],
  [
    "all fields are invalid",
    { realname: "", email: "ann", mobile: "23800002269", phone: "10-555" },
    ["realname", "email", "mobile", "phone"],
  ],
])("own details are checked: %s", (_, typed, wrong) => {
  const stored = readOwnInfo(ann);
  const faults = findFaults(stored, completeOwnInfo(stored, typed));
  expect(Object.keys(faults)).toEqual(wrong);
  expect(Object.values(faults)).not.toContain("");
});
