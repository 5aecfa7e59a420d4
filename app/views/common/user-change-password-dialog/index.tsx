import type { LayerCallback } from "@/components/display";
import { lang } from "@/core/lang";
import { showAccountForm } from "@/views/common/account-form";
import UserChangePassword from "./user-change-password";

export { UserChangePassword };

/** Lets the user change the password of their account on the chat server. */
export const showUserChangePasswordDialog = (
  callback?: LayerCallback | null,
): ReturnType<typeof showAccountForm> =>
  showAccountForm(
    {
      id: "user-change-pwd",
      className: "app-user-change-pwd-dialog",
      title: lang.string("user.changePassword.heading"),
      successText: lang.string("user.changePassword.success"),
      renderForm: (onFinish) => <UserChangePassword onFinish={onFinish} />,
    },
    callback,
  );

export default { show: showUserChangePasswordDialog };
