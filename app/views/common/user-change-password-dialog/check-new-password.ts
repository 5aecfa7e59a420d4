import { lang } from "@/core/lang";
import type { AuthKeyInfo } from "@/core/profile/auth-key";
import { md5 } from "@/utils/md5";

const SHORTEST = 6;

const required = (field: "newPassword" | "newPasswordRepeat"): string =>
  lang.format("user.changePassword.inputRequired", lang.string(`user.changePassword.${field}`));

/** Returns an error message for a new password, or an empty text if it is valid. */
export function checkNewPassword(
  password: string,
  repeated: string,
  current: AuthKeyInfo | undefined,
): string {
  if (password === "") return required("newPassword");
  if (password.length < SHORTEST) return lang.string("user.changePassword.denySimplePassword");
  if (repeated === "") return required("newPasswordRepeat");
  if (password !== repeated) return lang.string("user.changePassword.passwordNotSame");
  const isCurrent = current?.type === "password" && current.key === md5(password);
  return isCurrent ? lang.string("user.changePassword.notChanged") : "";
}
