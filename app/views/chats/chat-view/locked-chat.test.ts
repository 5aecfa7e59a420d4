import { expect, test } from "vitest";
import { zhCN } from "@/lang/zh-cn";
import { TextMap } from "@/utils/text-map";
import { describeLock } from "./locked-chat";

const texts = new TextMap(zhCN);

const chat = {
  isDeletedOne2One: false,
  isNotInGroup: false,
  isArchived: false,
  isDismissed: false,
  getFinalVisibleDate: (days: number) => new Date(2026, 0, 1 + days).getTime(),
};

test.each([
  [
    "the colleague's account was deleted",
    { isDeletedOne2One: true },
    "对方账号已被删除，无法继续聊天。",
  ],
  [
    "the user has left the group, which was archived afterwards",
    { isNotInGroup: true, isArchived: true },
    "你已不在这个讨论组中，无法发送消息。",
  ],
  [
    "an archived group that was disbanded",
    { isArchived: true, isDismissed: true },
    "讨论组已归档，无法发送消息。",
  ],
  ["a disbanded group", { isDismissed: true }, "讨论组已解散，聊天记录可查看至 2026年1月31日。"],
  ["a group where only some members may speak", {}, "你不能在这里发言，可以联系管理员开通。"],
])("the reason why messages can't be sent: %s", (_, facts, tip) =>
  expect(describeLock({ ...chat, ...facts }, { dismissedGroupLife: 30 }, texts)).toBe(tip),
);
