import { beforeAll, expect, test } from "vitest";
import { lang } from "@/core/lang";
import { parseAuthKey } from "@/core/profile/auth-key";
import { zhCN } from "@/lang/zh-cn";
import { checkNewPassword } from "./check-new-password";

beforeAll(() => lang.change("zh-cn", zhCN));

test.each([
  ["", "", "需要填写“新密码”"],
  ["12345", "", zhCN["user.changePassword.denySimplePassword"]],
  ["123456", "", "需要填写“确认新密码”"],
  ["123456", "123457", zhCN["user.changePassword.passwordNotSame"]],
  ["sesame", "sesame", zhCN["user.changePassword.notChanged"]],
  ["123456", "123456", ""],
])("a new password: %j, then %j", (password, repeated, problem) => {
  expect(checkNewPassword(password, repeated, parseAuthKey("sesame"))).toBe(problem);
});
